import type { ScreenLockKind } from "@velmora/protocol/accounts";
import { TextInput } from "../../kit/text-input.tsx";

interface LockSecretInputProps {
  kind: ScreenLockKind;
  /** The one in place, rather than one that is being chosen. */
  isCurrent?: boolean;
  autoFocus?: boolean;
  value: string;
  onValueChange: (value: string) => void;
}

/** A PIN takes digits only, from the keyboard that has them. */
export function LockSecretInput({
  kind,
  isCurrent = false,
  autoFocus,
  value,
  onValueChange,
}: LockSecretInputProps) {
  const isPin = kind === "pin";
  return (
    <TextInput
      type="password"
      autoFocus={autoFocus}
      autoComplete={isCurrent ? "off" : "new-password"}
      inputMode={isPin ? "numeric" : undefined}
      maxLength={isPin ? 8 : 256}
      value={value}
      onChange={({ target }) =>
        onValueChange(isPin ? target.value.replace(/\D/g, "") : target.value)
      }
    />
  );
}
