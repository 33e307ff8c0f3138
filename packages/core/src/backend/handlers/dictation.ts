/*
 * Carries speech from a window to the dictation service and the text back. A dictation starts,
 * takes numbered pieces of sound, and is then stopped for its text or cancelled. The connection
 * goes along with the id in these calls, since a dictation belongs to the window that started it.
 */
import { isAdmin } from "../clients/connection.ts";
import { dictationErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

/** Speech on its way into a message box. */
export const dictationHandlers: HandlerFamily = ({ dictation }) => ({
  "dictation.status": (_input, { connection }) => dictation.status(isAdmin(connection)),

  "dictation.prepare": (_input, { connection }) => dictation.prepare(isAdmin(connection)),

  "dictation.start": (input, context) => {
    const { connection } = context;
    // Updates go out on the connection that started the dictation, so other windows of the same
    // person don't hear them.
    return dictationErrors(() =>
      dictation.start(connection, me(context).id, input, (update) =>
        connection.rpc.emit("dictation.update", update),
      ),
    );
  },

  "dictation.audio": ({ id, seq, pcm }, { connection }) =>
    dictationErrors(() => {
      dictation.audio(connection, id, seq, Buffer.from(pcm, "base64"));
      return { ok: true };
    }),

  "dictation.stop": ({ id }, { connection }) =>
    dictationErrors(() => dictation.stop(connection, id)),

  "dictation.cancel": ({ id }, { connection }) => {
    dictation.cancel(connection, id);
    return { ok: true };
  },
});
