/*
 * Holds a draft of a message's text and passes it, trimmed, to onSave on Enter or Send. Escape and
 * Cancel call onCancel. The component never closes itself: its owner has to remove it after a save
 * or a cancel.
 */
import { useState } from "react";
import { toastError } from "../../client/toast-error.ts";
import { Button } from "../../kit/button.tsx";

export interface MessageEditorProps {
  initial: string;
  onCancel: () => void;
  /**
   * Has to reject when saving fails, since the error message depends on it.
   */
  onSave: (text: string) => Promise<void>;
}

/** Changes a sent message in its place. */
export function MessageEditor({ initial, onCancel, onSave }: MessageEditorProps) {
  const [text, setText] = useState(initial);
  const [isSaving, setIsSaving] = useState(false);
  const trimmed = text.trim();

  const save = async () => {
    // Enter calls save without going through the button, so the empty and already-saving cases
    // must be stopped here too.
    if (!trimmed || isSaving) return;
    setIsSaving(true);
    try {
      await onSave(trimmed);
    } catch (error) {
      toastError(error);
    } finally {
      // Runs after a failure as well, so the draft stays and can be sent again.
      setIsSaving(false);
    }
  };

  return (
    <div className="flex w-full flex-col gap-2 rounded-xl border border-strong bg-surface p-2 shadow-composer">
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the person asked for this box, and writes in it next
        autoFocus
        aria-label="Edit message"
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === "Escape") onCancel();
          // Shift+Enter keeps its line break, and an Enter that confirms an input method's
          // composition must not send.
          if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          void save();
        }}
        className="field-sizing-content max-h-96 min-h-12 resize-none bg-transparent px-2 py-1 text-md outline-none"
      />
      <div className="flex justify-end gap-2">
        <Button size="sm" onClick={onCancel}>
          Cancel
        </Button>
        <Button size="sm" variant="primary" disabled={!trimmed} loading={isSaving} onClick={save}>
          Send
        </Button>
      </div>
    </div>
  );
}
