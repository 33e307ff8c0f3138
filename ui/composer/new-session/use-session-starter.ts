/*
 * Checks consent for the place where a session is to work, creates the session over RPC, sends the
 * first message into it and then shows it. The order matters: the message needs the id that
 * creation returns, and the attachments are cleared only once the send has succeeded. When a step
 * after creation throws, the error path deletes the session again before it tells the person why.
 */
import { useNavigate } from "@tanstack/react-router";
import type { Part } from "@velmora/protocol/messages";
import type { contract } from "@velmora/protocol/rpc/contract";
import type { CallInput } from "@velmora/protocol/rpc/jsonrpc";
import { useRef, useState } from "react";
import { toast } from "sonner";
import { describeError } from "../../client/describe-error.ts";
import { lendSshHost } from "../../client/lend-ssh-host.ts";
import { useOwnPrefs } from "../../client/prefs-queries.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { ensureScratchConsent } from "../../client/scratch-consent.ts";
import { useSplitCell } from "../../client/split-cell.ts";
import { tabSessionRoutes } from "../../client/tab-routes.ts";
import { ensureWorkspaceTrusted } from "../../client/workspace-trust.ts";
import { isServerUpdatingError } from "../../conversation/coop/report-coop-error.ts";
import type { ComposerTray } from "../../conversation/outbox/composer-handle.ts";

export type SessionStart = CallInput<typeof contract, "sessions.create">;

/**
 * Turns a first message into a running session. `start` tells whether it did: if not, the typed text is
 * still the person's, and the screen puts it back.
 */
export function useSessionStarter(attachments: ComposerTray) {
  const [sending, setSending] = useState(false);
  // A ref beside the state, because it changes at once: a second call before the next render would
  // still read the old `sending`, but it sees this flag and returns false.
  const isStarting = useRef(false);
  const thinking = useOwnPrefs()?.thinking;
  const cell = useSplitCell();
  const navigate = useNavigate();

  const start = async (params: SessionStart, text: string): Promise<boolean> => {
    if (isStarting.current) return false;
    isStarting.current = true;
    setSending(true);
    // Declared outside the try block so that the catch block can tell whether a session exists
    // that has to be deleted.
    let sessionId: string | undefined;
    try {
      // A refusal ends here without a toast and before anything is created; the finally block
      // still frees the starter for the next try.
      if (!(await isAllowed(params))) return false;
      // The params are spread last, so a `thinking` among them wins over the person's preference.
      const session = await rpcClient.call("sessions.create", {
        ...(thinking !== undefined && { thinking }),
        ...params,
      });
      sessionId = session.id;
      // Attachments go before the text. Without text no text part is added, so a message may
      // consist of attachments alone.
      const parts: Part[] = [
        ...attachments.parts,
        ...(text ? [{ type: "text", text } as const] : []),
      ];
      await rpcClient.call("chat.send", { sessionId, parts });
      attachments.clear();
      // Inside a split cell the session opens in that cell; elsewhere the route for the session's
      // mode is opened, without waiting for the navigation to end.
      if (cell) cell.openSession(sessionId);
      else void navigate({ to: tabSessionRoutes[session.mode], params: { sessionId } });
      return true;
    } catch (error) {
      // Nobody should find an empty session for a message that never went out.
      if (sessionId) rpcClient.call("sessions.delete", { id: sessionId }).catch(() => {});
      const { message } = describeError(error);
      if (isServerUpdatingError(error)) toast.info(message);
      else toast.error(message);
      return false;
    } finally {
      isStarting.current = false;
      setSending(false);
    }
  };
  return { sending, start };
}

/** Asks what has to be asked before an agent may work where the session is to be. */
async function isAllowed({ workspaceId, scratch }: SessionStart): Promise<boolean> {
  if (workspaceId) {
    // A stale time of zero makes this ask the server even when a list is cached, so that the
    // decision rests on the current workspaces.
    const workspaces = await queryClient.fetchQuery({
      queryKey: queryKeys.workspaces,
      queryFn: () => rpcClient.call("workspaces.list", {}),
      staleTime: 0,
    });
    const workspace = workspaces.find(({ id }) => id === workspaceId);
    return !workspace || ensureWorkspaceTrusted(workspace);
  }
  if (!scratch) return true;
  if (!scratch.sshHost) return ensureScratchConsent();
  // If this rejects, the error reaches the catch block of `start` before a session exists, so
  // there is nothing to delete.
  await lendSshHost(scratch.sshHost);
  return true;
}
