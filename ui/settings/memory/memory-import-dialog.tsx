/*
 * Guides a person through bringing their memory over from another assistant: copy a prompt, paste
 * the answer, add it. The dialog holds only the pasted text; the import hook does the work and
 * supplies the current part, the result and the error. While it runs, the dialog can't be closed
 * and the field is locked. A result that added something turns the buttons into a single "Done",
 * while any other outcome leaves the text there for another try.
 */
import { type FormEvent, useEffect, useState } from "react";
import { copyText } from "../../client/copy-text.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { Field } from "../../kit/field.tsx";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { TextArea } from "../../kit/text-area.tsx";
import { MEMORY_IMPORT_PROMPT } from "./memory-import-prompt.ts";
import { MemoryModelPicker } from "./memory-model-picker.tsx";
import { type MemoryImportPart, useMemoryImport } from "./use-memory-import.ts";

interface MemoryImportDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function MemoryImportDialog({ open, onOpenChange }: MemoryImportDialogProps) {
  const [text, setText] = useState("");
  const { part, running, result, error, start } = useMemoryImport();
  // Stays false for a result that added nothing, so that its message shows but the field and the
  // button remain usable.
  const isDone = result?.added ?? false;

  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Blank text and a second submit during a run are dropped here. The text is passed on
    // untrimmed.
    if (text.trim() && !running) void start(text);
  };

  // Covers closing that the dialog root asks for itself; the Cancel button is disabled separately
  // during a run.
  return (
    <DialogRoot open={open} onOpenChange={(next) => !running && onOpenChange(next)}>
      <Dialog title="Import memory to Velmora" width={560}>
        <form onSubmit={submit} className="flex flex-col gap-4">
          <div>
            <p className="mb-1.5 text-md font-medium">
              1. Copy this prompt into a chat with your other AI provider
            </p>
            <PromptBlock />
          </div>
          <Field label="2. Paste the result below to add it to Velmora’s memory">
            <TextArea
              rows={6}
              placeholder="Paste the export here"
              disabled={running || isDone}
              value={text}
              onChange={(event) => setText(event.target.value)}
            />
          </Field>
          {part && <MemoryImportProgress {...part} />}
          {result && !running && (
            <p role="status" className={result.added ? undefined : "text-muted"}>
              {result.text}
            </p>
          )}
          {error && (
            <p role="alert" className="text-sm text-danger-text">
              {error}
            </p>
          )}
          <DialogFooter className="mt-2">
            {isDone ? (
              <Button variant="primary" onClick={() => onOpenChange(false)}>
                Done
              </Button>
            ) : (
              <>
                <Button disabled={running} onClick={() => onOpenChange(false)}>
                  Cancel
                </Button>
                <MemoryModelPicker disabled={running} />
                <Button type="submit" variant="primary" disabled={!text.trim()} loading={running}>
                  Add to memory
                </Button>
              </>
            )}
          </DialogFooter>
        </form>
      </Dialog>
    </DialogRoot>
  );
}

/**
 * Shows the prompt in a scrolling box with a button to copy it. The button reads "Copied" only if
 * copyText reports success.
 */
function PromptBlock() {
  const [copied, setCopied] = useState(false);
  useEffect(() => {
    // Sets the label back after 1.5 seconds, and the cleanup drops the timer if the dialog goes
    // away first. Copying again in that time leaves the state at true, so the timer isn't
    // extended.
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), 1500);
    return () => clearTimeout(timer);
  }, [copied]);
  return (
    <div className="relative">
      <section
        aria-label="Import prompt"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard
        tabIndex={0}
        className="max-h-40 overflow-y-auto rounded-md bg-code-background px-3 py-2.5 pr-20 text-sm whitespace-pre-wrap select-text"
      >
        {MEMORY_IMPORT_PROMPT}
      </section>
      <Button
        size="sm"
        floating
        className="absolute top-2 right-3"
        onClick={async () => setCopied(await copyText(MEMORY_IMPORT_PROMPT))}
      >
        {copied ? "Copied" : "Copy"}
      </Button>
    </div>
  );
}

/**
 * Parts count from 1 and the current one isn't finished, so the bar shows the parts before it: at
 * part 3 of 4 it stands at 2 / 4, or half.
 */
function MemoryImportProgress({ number, total }: MemoryImportPart) {
  // With a single part the bar would stay at 0 until the end, so a sentence is shown instead.
  if (total === 1)
    return (
      <p role="status" className="text-muted">
        Adding to memory… This can take a minute.
      </p>
    );
  return (
    <div role="status" className="flex flex-col gap-2">
      <p className="text-muted">{`Adding ${number} of ${total}… This can take a few minutes.`}</p>
      <ProgressBar
        aria-label="Import progress"
        aria-valuemax={total}
        aria-valuenow={number - 1}
        value={(number - 1) / total}
      />
    </div>
  );
}
