/*
 * Takes an instruction in plain words, sends it to the server to change the memory, and reports
 * the outcome in a line above the box. One request runs at a time: the running flag locks the box
 * and the model picker and turns away further sends. Success clears the box, refreshes the memory
 * and tells the caller what changed; failure leaves the words in place for another try. While the
 * box is empty, its placeholder moves through the given examples.
 */
import {
  type MemoryChange,
  type MemorySection,
  summarizeMemoryChanges,
} from "@velmora/protocol/memory";
import { ArrowUp } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { useMemoryModel } from "../../client/memory-model.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { classNames } from "../../kit/class-names.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import { MemoryModelPicker } from "./memory-model-picker.tsx";
import { refreshMemory } from "./refresh-memory.ts";

interface MemoryBarProps {
  label: string;
  placeholders: readonly string[];
  /** What the words are about, if not all of the memory. */
  about?: { entryId?: string; section?: MemorySection };
  /**
   * Called after a successful request, even if the list of changes is empty.
   */
  onChanged?: (changes: readonly MemoryChange[]) => void;
}

/** Changes the memory in the person's own words. */
export function MemoryBar({ label, placeholders, about, onChanged }: MemoryBarProps) {
  const box = useRef<HTMLTextAreaElement>(null);
  const { model } = useMemoryModel();
  const [text, setText] = useState("");
  const [running, setRunning] = useState(false);
  const [status, setStatus] = useState<{ text: string; failed?: boolean } | null>(null);
  const placeholder = useCyclingPlaceholder(placeholders, text === "");

  // Reached from both the button and the Enter key, so the checks for empty text and a running
  // request are made here and not left to the button alone.
  const send = async () => {
    if (!text.trim() || running) return;
    setRunning(true);
    setStatus({ text: "Updating memory…" });
    try {
      // The fields of about narrow the request to an entry or section, and without it they are
      // simply absent. The model is sent only if one is chosen.
      const { changes } = await rpcClient.call("memory.instruct", {
        text: text.trim(),
        ...about,
        ...(model && { model }),
      });
      setText("");
      // An empty summary means that nothing was changed, and the line says so instead of going
      // blank.
      setStatus({ text: summarizeMemoryChanges(changes) || "Nothing to change in memory" });
      void refreshMemory();
      onChanged?.(changes);
    } catch (failure) {
      setStatus({ text: describeError(failure).message, failed: true });
    }
    // Runs after success and failure alike, as the catch swallows the error. The box was disabled
    // during the request and can't take focus until React has drawn it enabled, hence the wait for
    // the next frame.
    setRunning(false);
    // Once the box can take it again.
    requestAnimationFrame(() => box.current?.focus());
  };

  const sendOnEnter = (event: KeyboardEvent) => {
    // Shift+Enter stays a line break, and an Enter that confirms a word in an input method for
    // Chinese or Japanese, say, must not send it half written.
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void send();
  };

  return (
    <div className="sticky -bottom-10 z-1 -mx-2 mt-auto bg-surface-popover px-2 pt-2 pb-10">
      <p
        aria-live="polite"
        className={classNames(
          "min-h-5 truncate px-2 text-sm",
          status?.failed ? "text-danger-text" : "text-muted",
        )}
      >
        {status?.text}
      </p>
      <div className="flex items-end gap-1 rounded-xl border border-strong bg-surface p-1.5 shadow-composer focus-within:border-(--vm-focus-ring)">
        <textarea
          ref={box}
          aria-label={label}
          placeholder={placeholder}
          rows={1}
          maxLength={4000}
          disabled={running}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={sendOnEnter}
          className="field-sizing-content max-h-40 min-h-8 min-w-0 flex-1 resize-none bg-transparent px-2 py-1.5 text-md outline-none placeholder:text-muted"
        />
        <MemoryModelPicker disabled={running} />
        <IconButton
          icon={ArrowUp}
          label="Send"
          variant="brand"
          size="md"
          tooltip="none"
          loading={running}
          disabled={!text.trim() && !running}
          onClick={send}
        />
      </div>
    </div>
  );
}

/**
 * In milliseconds.
 */
const cycleTime = 4000;

/**
 * Steps through the placeholders while active and holds the current one otherwise, so emptying the
 * box goes on from where it stopped. With three of them the index runs 0, 1, 2, 0.
 */
function useCyclingPlaceholder(placeholders: readonly string[], active: boolean) {
  const [index, setIndex] = useState(0);
  const count = placeholders.length;
  // Depends on the count and not the array, so a caller that builds a new list on each render
  // doesn't restart the timer. One placeholder or none needs no timer.
  useEffect(() => {
    if (!active || count < 2) return;
    const timer = setInterval(() => setIndex((before) => (before + 1) % count), cycleTime);
    return () => clearInterval(timer);
  }, [active, count]);
  return placeholders[index];
}
