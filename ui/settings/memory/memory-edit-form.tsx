/*
 * Edits a memory entry, or a fixed section that may have no entry yet. Fixed sections have a set
 * title and offer only the details, while other entries can change their title and summary too.
 * The fields are filled once on mount and sent together on submit; a failed save shows its error
 * and keeps the form open. Cancelling and a successful save leave by the same path, which
 * refreshes the memory and then closes.
 */
import {
  MEMORY_SUMMARY_MAX,
  MEMORY_TITLE_MAX,
  type MemoryEntry,
  memoryLines,
} from "@velmora/protocol/memory";
import { type FormEvent, useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextArea } from "../../kit/text-area.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import type { FixedSection } from "./memory-texts.ts";
import { refreshMemory } from "./refresh-memory.ts";

interface MemoryEditFormProps {
  /**
   * Either this or fixed has to be given, or the update would name nothing to change.
   */
  entry: MemoryEntry | undefined;
  fixed: FixedSection | undefined;
  title: string;
  onClose: () => void;
}

export function MemoryEditForm({ entry, fixed, title, onClose }: MemoryEditFormProps) {
  const [newTitle, setNewTitle] = useState(title);
  const [summary, setSummary] = useState(entry?.summary ?? "");
  // Puts each line of the details on a row of its own, to match the field's label of one fact per
  // line.
  const [details, setDetails] = useState(() => memoryLines(entry?.details ?? "").join("\n"));
  const [saving, setSaving] = useState(false);
  const { error, run } = useActionError();
  // A title of spaces alone counts as missing. Fixed sections are never held up by this, as they
  // have no title field.
  const isNameless = !fixed && newTitle.trim() === "";

  const close = () => {
    void refreshMemory();
    onClose();
  };
  // Checks again for a missing title and a running save, so that a submit can't get through by a
  // way other than the button.
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (isNameless || saving) return;
    setSaving(true);
    // An existing entry is addressed by its id, even in a fixed section; the section's name serves
    // only while nothing is written there. Title and summary are left out for fixed sections, and
    // the title is trimmed while summary and details go as typed.
    const saved = await run(() =>
      rpcClient.call("memory.update", {
        ...(entry ? { id: entry.id } : fixed && { section: fixed }),
        ...(!fixed && { title: newTitle.trim(), summary }),
        details,
      }),
    );
    setSaving(false);
    if (saved) close();
  };

  return (
    <form aria-label={`Edit ${title}`} onSubmit={save} className="flex flex-col gap-4">
      {fixed ? (
        <h3 className="text-lg font-semibold">{title}</h3>
      ) : (
        <>
          <Field label="Title" invalid={isNameless}>
            <TextInput
              autoFocus
              maxLength={MEMORY_TITLE_MAX}
              value={newTitle}
              onChange={(event) => setNewTitle(event.target.value)}
            />
          </Field>
          <Field label="Summary">
            <TextInput
              maxLength={MEMORY_SUMMARY_MAX}
              value={summary}
              onChange={(event) => setSummary(event.target.value)}
            />
          </Field>
        </>
      )}
      <Field label="Details, one fact per line">
        <TextArea rows={14} value={details} onChange={(event) => setDetails(event.target.value)} />
      </Field>
      {error && (
        <p role="alert" className="text-sm text-danger-text">
          {error}
        </p>
      )}
      <div className="flex justify-end gap-2">
        <Button disabled={saving} onClick={close}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" disabled={isNameless} loading={saving}>
          Save
        </Button>
      </div>
    </form>
  );
}
