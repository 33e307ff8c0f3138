/*
 * Tells what a temporary chat leaves out and when it is deleted, worded by the temporary mode,
 * with a button that opens the docs on it.
 */
import { APP } from "@velmora/protocol/app";
import type { TemporaryMode } from "@velmora/protocol/domain";
import { openExternal } from "../../client/open-external.ts";

/**
 * Keyed by the mode's own type, so a new mode without a note fails to compile.
 */
const notes: Readonly<Record<TemporaryMode, string>> = {
  fresh:
    "Temporary chats stay out of your history and are deleted when you leave them. This one starts fresh: no memory, personal instructions or projects.",
  private:
    "Temporary chats stay out of your history and memory, and are deleted when you leave them.",
};

export function TemporaryChatNotice({ mode }: { mode: TemporaryMode }) {
  return (
    <p className="mx-auto max-w-lg text-center text-muted text-sm">
      {notes[mode]}{" "}
      <button
        type="button"
        className="text-interactive-text hover:underline"
        onClick={() => openExternal(`${APP.docs}/chat/#temporary-chats`)}
      >
        Learn more
      </button>
    </p>
  );
}
