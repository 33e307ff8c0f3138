/*
 * Shows the link to the sign-in page and a field for the code that page gives. The parent holds
 * the code and does the submitting, so it can clear the field when the code is accepted.
 */
import { openExternal } from "../../client/open-external.ts";
import { TextButton } from "../../kit/text-button.tsx";
import { TextInput } from "../../kit/text-input.tsx";

interface ClaudeCodeEntryProps {
  /** Unknown until the program has told it. */
  page: string | undefined;
  code: string;
  onChange: (code: string) => void;
  onSubmit: () => void;
}

/** Takes the code that a sign-in in a browser elsewhere ends with. */
export function ClaudeCodeEntry({ page, code, onChange, onSubmit }: ClaudeCodeEntryProps) {
  return (
    <div className="flex w-full flex-col gap-2">
      <p>
        {page ? (
          <>
            Open <TextButton onClick={() => openExternal(page)}>Claude’s sign-in page</TextButton>,
            approve, and paste the code it shows:
          </>
        ) : (
          "Starting the sign-in…"
        )}
      </p>
      <TextInput
        aria-label="Code from the sign-in page"
        placeholder="Paste the code"
        autoComplete="off"
        spellCheck={false}
        value={code}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          // Makes the same check as the parent's Continue button, so Enter on a blank field does
          // nothing. The trimming serves the check alone; the code itself is passed on as typed.
          if (event.key === "Enter" && code.trim()) onSubmit();
        }}
        className="font-mono text-sm"
      />
    </div>
  );
}
