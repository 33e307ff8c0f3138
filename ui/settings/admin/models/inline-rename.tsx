/*
 * An input that looks like plain text until it is focused. Focus copies the name into a draft,
 * typing changes only the draft, and blur commits it; Enter merely blurs, so there is one way to
 * commit.
 */
import { useState } from "react";
import { classNames } from "../../../kit/class-names.ts";

interface InlineRenameProps {
  name: string;
  label: string;
  onCommit: (name: string) => void;
}

/** A name that is changed where it stands. */
export function InlineRename({ name, label, onCommit }: InlineRenameProps) {
  // Null while nobody edits, so that a new `name` from outside shows at once.
  const [draft, setDraft] = useState<string | null>(null);
  const commit = () => {
    const next = draft?.trim();
    // An emptied field commits "", and the caller decides what that means.
    if (next !== undefined && next !== name) onCommit(next);
    setDraft(null);
  };
  return (
    <input
      aria-label={label}
      title={name}
      spellCheck={false}
      value={draft ?? name}
      onFocus={() => setDraft(name)}
      onChange={(event) => setDraft(event.target.value)}
      onBlur={commit}
      onKeyDown={(event) => event.key === "Enter" && event.currentTarget.blur()}
      className={classNames(
        "-mx-1.5 w-[calc(100%+0.75rem)] truncate rounded-sm bg-transparent px-1.5 py-0.5 font-name outline-none",
        "hover:bg-fill-ghost-hover focus:bg-fill-field focus:inset-ring-2 focus:inset-ring-focus-ring",
      )}
    />
  );
}
