/*
 * Turns the kind of question a session's menu raised into the matching dialog, and makes the
 * server calls once the person agrees. Whether it is open is the caller's state and is passed
 * through to each dialog. Leaving and deleting end in the same step, which takes the person away
 * from a session that is no longer there.
 */
import { useRouter } from "@tanstack/react-router";
import type { SessionSummary } from "@velmora/protocol/domain";
import { rpcClient } from "../client/rpc-client.ts";
import { sessionNoun, sessionTitle } from "../client/session-names.ts";
import { tabHomeRoutes } from "../client/tab-routes.ts";
import { RenameSessionDialog } from "../conversation/rename-session-dialog.tsx";
import { ConfirmDialog } from "../kit/confirm-dialog.tsx";
import { NameDialog } from "../kit/name-dialog.tsx";
import { isCoopGuest } from "./coop-badge.ts";

export type SessionDialog = "rename" | "group" | "leave" | "delete";

export interface SessionDialogsProps {
  session: SessionSummary;
  dialog: SessionDialog;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** What a session's menu asks before it does it. */
export function SessionDialogs({ session, dialog, ...opening }: SessionDialogsProps) {
  const router = useRouter();
  const { id, mode } = session;
  const isGuest = isCoopGuest(session);

  /** Nothing is left to be shown where the session was. */
  const gone = async (call: Promise<unknown>) => {
    // When the call fails, the error leaves here before any navigation: the session stays in view
    // and the rejection goes back through `onConfirm`.
    await call;
    // The path is read after the call, so someone who has moved on in the meantime isn't pulled
    // back. The slash makes the whole last segment count: for the id "b7", "/code/b7" matches and
    // "/code/ab7" doesn't.
    if (!router.state.location.pathname.endsWith(`/${id}`)) return;
    await router.navigate({ to: tabHomeRoutes[mode] });
  };

  switch (dialog) {
    case "rename":
      return <RenameSessionDialog session={session} {...opening} />;
    case "group":
      return (
        <NameDialog
          {...opening}
          title="New group"
          label="Group name"
          confirm="Create and move"
          onSubmit={async (name) => {
            // The move needs the id of the new group, so the calls run one after the other, and if
            // the group can't be made the session stays where it was.
            const { id: groupId } = await rpcClient.call("groups.create", { name });
            await rpcClient.call("sessions.update", { id, groupId });
          }}
        />
      );
    // A missing or empty host name both fall back to "the host" in the title, which is why `||` is
    // used there.
    case "leave":
      return (
        <ConfirmDialog
          {...opening}
          title={`Leave ${session.coop?.hostName || "the host"}’s session?`}
          description="You need a new invite to come back."
          confirmLabel="Leave"
          onConfirm={() => gone(rpcClient.call("coop.leave", { sessionId: id }))}
        />
      );
    // A guest gets other words but the same `sessions.delete` call.
    case "delete":
      return (
        <ConfirmDialog
          {...opening}
          title={isGuest ? "Remove from sidebar?" : `Delete ${sessionNoun(session)}?`}
          description={
            isGuest
              ? `Co-op in “${sessionTitle(session)}” ended. It goes from your sidebar.`
              : `“${sessionTitle(session)}” and its artifacts will be deleted. This can’t be undone.`
          }
          confirmLabel={isGuest ? "Remove" : "Delete"}
          onConfirm={() => gone(rpcClient.call("sessions.delete", { id }))}
        />
      );
  }
}
