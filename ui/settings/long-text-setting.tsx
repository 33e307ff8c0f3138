/*
 * Edits a long text that reaches the caller only when Save is pressed. What is typed lies as a
 * draft over the saved text, and discarding or saving drops the draft, so the saved prop shows
 * through again. The count, the note on unsaved changes and the buttons all derive from comparing
 * the two.
 */
import { useState } from "react";
import { Button } from "../kit/button.tsx";
import { classNames } from "../kit/class-names.ts";
import { formatCount } from "../kit/format-count.ts";
import { TextArea } from "../kit/text-area.tsx";
import type { RowLabel } from "./setting-row.tsx";

export interface LongTextSettingProps {
  /** From the row around it. */
  label: RowLabel;
  saved: string;
  /** In characters, as the server counts them. */
  max: number;
  disabled?: boolean;
  placeholder?: string;
  monospace?: boolean;
  /**
   * Has to resolve to false when saving fails, and the draft is then kept. A rejection would skip
   * the lines after the call and leave the button loading.
   */
  onSave: (text: string) => Promise<boolean>;
}

/** A text of many lines that is saved by hand. */
export function LongTextSetting({
  label,
  saved,
  max,
  disabled = false,
  placeholder,
  monospace = false,
  onSave,
}: LongTextSettingProps) {
  // Null means no draft. An empty string is a draft too, one that clears the text, which is why
  // the fallback to saved uses ?? and not ||.
  const [edited, setEdited] = useState<string | null>(null);
  const [saving, setSaving] = useState(false);
  const text = edited ?? saved;
  // Compares the texts themselves, so typing a letter and deleting it again counts as no change.
  const isChanged = text !== saved;
  const isTooLong = text.length > max;

  const save = async () => {
    setSaving(true);
    const worked = await onSave(text);
    setSaving(false);
    // From here on saved is shown again, so the caller should have passed the new text down by the
    // time onSave resolves, or the old one appears until it does.
    if (worked) setEdited(null);
  };

  return (
    <div className="flex flex-col gap-2">
      <TextArea
        {...label}
        value={text}
        onChange={(event) => setEdited(event.target.value)}
        rows={monospace ? 12 : 8}
        spellCheck={!monospace}
        invalid={isTooLong}
        disabled={disabled}
        placeholder={placeholder}
        className={classNames("w-full", monospace && "font-mono text-sm")}
      />
      <div className="flex flex-wrap items-center justify-end gap-2">
        <span
          className={classNames(
            "mr-auto text-sm tabular-nums",
            isTooLong ? "text-danger-text" : "text-muted",
          )}
        >
          {`${formatCount(text.length)} / ${formatCount(max)} characters`}
          {isChanged && " · Unsaved changes"}
        </span>
        {isChanged && (
          <Button size="sm" variant="ghost" onClick={() => setEdited(null)}>
            Discard
          </Button>
        )}
        <Button size="sm" disabled={!isChanged || isTooLong} loading={saving} onClick={save}>
          Save
        </Button>
      </div>
    </div>
  );
}
