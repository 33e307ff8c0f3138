/*
 * Builds what a session's page needs to send, to stop and to handle waiting messages, all from the
 * options of one call. A message leaves the tray before the backend has it, so its parts are held
 * here and go back to the box and tray if the send fails. Stopping and taking back return parts
 * the same way.
 */
import { messageText, type Part } from "@velmora/protocol/messages";
import { rpcClient } from "../../client/rpc-client.ts";
import { flushArtifactStates } from "../artifacts/artifact-states.ts";
import type { CoopView } from "../coop/coop-view.ts";
import { reportCoopError } from "../coop/report-coop-error.ts";
import { isOwnMessage } from "../coop/whose.ts";
import type { SessionState } from "../session-state.ts";
import { arrivalOf } from "./arrival.ts";
import type { ComposerHandle, ComposerTray } from "./composer-handle.ts";

/** What can be done with a message that waits. */
export interface OutboxActions {
  onTakeBack(id: string): void;
  onSendNow(id: string): void;
  onJoinTurn(id: string): void;
  onRemove(id: string): void;
}

export interface OutboxOptions {
  readonly sessionId: string;
  readonly busy: boolean;
  readonly outbox: SessionState["outbox"];
  readonly attachments: ComposerTray;
  readonly composer: { readonly current: ComposerHandle | null };
  /** Brings the newest message into view. */
  readonly follow: () => void;
  /**
   * Without it, `stop` gives back everything that waits, since nobody else can have written it.
   */
  readonly coop?: CoopView | undefined;
}

export interface SendOptions {
  readonly answerWith?: string | undefined;
}

/** How a session's page sends and stops, and what its waiting messages offer. */
export function outboxActions(options: OutboxOptions) {
  const { sessionId, busy, outbox, attachments, composer, follow, coop } = options;
  const isShared = coop?.shared ?? false;
  // Text is appended rather than set, so that words typed in the meantime survive.
  const giveBack = (parts: readonly Part[]) => {
    const text = messageText(parts);
    if (text) composer.current?.append(text);
    attachments.restore(parts);
  };
  /** Failures are told; the person's words are theirs again unless the backend has them after all. */
  const givingBackOnFailure = async (parts: readonly Part[], send: () => Promise<unknown>) => {
    // Has to run before `send`: it notes which messages are there already, so that an older one
    // with the same content isn't mistaken for this one.
    const hasArrived = arrivalOf(sessionId, parts);
    try {
      await send();
    } catch (error) {
      // After a closed connection this waits for the reconnect and a reload, and the words stay
      // away until then. Other errors give them back at once.
      if (await hasArrived(error)) return;
      giveBack(parts);
      reportCoopError(sessionId, error);
    }
  };
  const reporting = (run: () => Promise<unknown>) => {
    void run().catch((error) => reportCoopError(sessionId, error));
  };
  const unqueue = (id: string) => rpcClient.call("chat.unqueue", { sessionId, id });

  return {
    send(text: string, { answerWith }: SendOptions = {}): Promise<void> {
      const parts: Part[] = [
        ...attachments.parts,
        ...(text ? [{ type: "text", text } as const] : []),
      ];
      // `parts` is a new array by now, and the tray is free for the next message while this one is
      // under way.
      attachments.clear();
      follow();
      return givingBackOnFailure(parts, async () => {
        // Stands inside the callback, so that a failed flush gives the parts back too.
        await flushArtifactStates();
        const procedure = busy || isShared ? "chat.queue" : "chat.send";
        await rpcClient.call(procedure, {
          sessionId,
          parts,
          ...(answerWith !== undefined && { answerWith }),
        });
      });
    },

    async stop(): Promise<void> {
      // In a shared session only the viewer's own messages return to the viewer's box.
      const waiting = outbox.filter((item) => !coop || isOwnMessage(item, coop));
      try {
        await rpcClient.call("chat.stop", { sessionId });
        // Runs only after the stop has succeeded; otherwise the messages might still wait in the
        // queue and stand in the box as well.
        for (const { parts } of waiting) giveBack(parts);
      } catch (error) {
        reportCoopError(sessionId, error);
      }
    },

    actions: {
      onTakeBack: (id) => reporting(async () => giveBack((await unqueue(id)).parts)),
      onSendNow: (id) => reporting(() => rpcClient.call("chat.sendNow", { sessionId, id })),
      onJoinTurn: (id) =>
        reporting(async () => {
          // Only the host's message is taken out and queued anew with the mark to join; for others
          // "chat.sendNow" does it.
          if (!coop?.isHost) return rpcClient.call("chat.sendNow", { sessionId, id });
          const { parts } = await unqueue(id);
          if (!parts.length) return;
          // The message has left the queue here, so a failure has to bring it back to the box or
          // it would be lost.
          return givingBackOnFailure(parts, () =>
            rpcClient.call("chat.queue", { sessionId, parts, joinTurn: true }),
          );
        }),
      onRemove: (id) => reporting(() => unqueue(id)),
    } satisfies OutboxActions,
  };
}
