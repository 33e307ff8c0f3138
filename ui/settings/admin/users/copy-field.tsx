/*
 * Shows a text in a read-only input beside a button that copies it. Focusing the input selects the
 * whole text, so it can be copied with the keyboard too.
 */
import { CopyButton } from "../../../kit/copy-button.tsx";
import { TextInput } from "../../../kit/text-input.tsx";

interface CopyFieldProps {
  label: string;
  text: string;
  copyLabel: string;
}

/** Something that is shown this once, to be copied. */
export function CopyField({ label, text, copyLabel }: CopyFieldProps) {
  return (
    <div className="flex items-center gap-1">
      <TextInput
        readOnly
        aria-label={label}
        value={text}
        onFocus={(event) => event.target.select()}
        className="flex-1 font-mono"
      />
      <CopyButton text={text} label={copyLabel} />
    </div>
  );
}
