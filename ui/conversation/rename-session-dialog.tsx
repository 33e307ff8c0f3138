/*
 * Asks for a new title for a conversation in a `NameDialog` prefilled with the current one, and
 * hands what is submitted to `sessions.update`.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { rpcClient } from "../client/rpc-client.ts";
import { sessionNoun, sessionTitle } from "../client/session-names.ts";
import { NameDialog } from "../kit/name-dialog.tsx";

export interface RenameSessionDialogProps {
  session: SessionSummary;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function RenameSessionDialog({ session, open, onOpenChange }: RenameSessionDialogProps) {
  const { coop } = session;
  // Without `coop` nobody is a guest. The `undefined` check also narrows `coop` wherever `isGuest`
  // holds, so the description can read `coop.hostName`.
  const isGuest = coop !== undefined && coop.role !== "host";
  return (
    <NameDialog
      open={open}
      onOpenChange={onOpenChange}
      title={`Rename ${sessionNoun(session)}`}
      description={
        isGuest
          ? `Only you see this name. It stays as it is for ${coop.hostName} and the others.`
          : undefined
      }
      label="Title"
      confirm="Save"
      maxLength={200}
      initial={sessionTitle(session)}
      onSubmit={(title) => rpcClient.call("sessions.update", { id: session.id, title })}
    />
  );
}
