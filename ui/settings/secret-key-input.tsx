import { type ReactNode, useState } from "react";
import { Button } from "../kit/button.tsx";
import { TextInput } from "../kit/text-input.tsx";

export interface SecretKeyInputProps {
  /**
   * The newly typed key, not the stored one.
   */
  value: string;
  onValueChange: (value: string) => void;
  /** The masked key that is stored; the key itself never comes back. */
  stored?: string;
  /** The environment variable that holds the key. */
  envVar?: string;
  onDropEnv?: () => void;
  /** The provider whose key is used here too. */
  copiedFrom?: string;
  onDropCopy?: () => void;
  labelledBy?: string;
  placeholder?: string;
  invalid?: boolean;
}

export function SecretKeyInput({
  value,
  onValueChange,
  stored,
  envVar,
  onDropEnv,
  copiedFrom,
  onDropCopy,
  labelledBy,
  placeholder,
  invalid,
}: SecretKeyInputProps) {
  // Nothing here sets it back to false, so the field stays open until the component is mounted
  // anew.
  const [replacing, setReplacing] = useState(false);

  // The order of these checks is the precedence: a copied key hides an environment variable, which
  // hides a stored key.
  if (copiedFrom)
    return (
      <KeptKey action="Enter a key" onAction={onDropCopy}>
        The key from {copiedFrom}
      </KeptKey>
    );
  // The dollar sign is literal text in JSX, not a template: MY_KEY is shown as $MY_KEY.
  if (envVar)
    return (
      <KeptKey action="Enter a key" onAction={onDropEnv}>
        From <span className="font-mono text-sm">${envVar}</span>
      </KeptKey>
    );
  if (stored && !replacing)
    return (
      <KeptKey action="Replace" onAction={() => setReplacing(true)}>
        <span className="font-mono text-sm">{stored}</span>
      </KeptKey>
    );
  // Reached with no key at all, or after Replace; only in the latter case does the field take the
  // focus.
  return (
    <TextInput
      type="password"
      autoComplete="off"
      spellCheck={false}
      autoFocus={replacing}
      value={value}
      onChange={(event) => onValueChange(event.target.value)}
      placeholder={stored ? "New key" : placeholder}
      invalid={invalid}
      className="w-full"
      {...(labelledBy && { "aria-labelledby": labelledBy })}
    />
  );
}

interface KeptKeyProps {
  action: string;
  onAction?: () => void;
  children: ReactNode;
}

/** Looks like the field whose place it takes. */
function KeptKey({ action, onAction, children }: KeptKeyProps) {
  return (
    <div className="flex h-8 min-w-0 items-center gap-2 rounded-md bg-fill-ghost-hover pr-1 pl-2.5">
      <span className="min-w-0 flex-1 truncate text-secondary">{children}</span>
      <Button size="xs" variant="ghost" onClick={onAction}>
        {action}
      </Button>
    </div>
  );
}
