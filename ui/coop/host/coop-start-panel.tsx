/*
 * Offers the ways into co-op. On a server, the start button opens the teammate picker without
 * calling `start` itself; elsewhere it calls `start` directly. Where links are allowed, a second
 * button starts co-op, creates an invite and copies it in one go. Direct actions pass through
 * `run`, which shows the pressed button as loading and disables the other until the action ends.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { Link, Users } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { useAppInfo } from "../../client/app-info.ts";
import { toastError } from "../../client/toast-error.ts";
import { coopActions } from "../../conversation/coop/coop-actions.ts";
import { Button } from "../../kit/button.tsx";
import { CoopSectionHeading } from "../coop-headings.tsx";
import { coopMaxGuests } from "../coop-roles.ts";
import { copyInvite } from "./copy-invite.ts";
import { TeammatePicker } from "./teammate-picker.tsx";

/** Says what co-op is, and starts it. */
export function CoopStartPanel({ session }: { session: SessionSummary }) {
  const { data: info } = useAppInfo();
  const [picking, setPicking] = useState(false);
  const [running, setRunning] = useState<"start" | "copy" | null>(null);
  // Also false while the app info is still loading. The start button is disabled until `info` is
  // there, so a server's host can't slip into the direct start.
  const onServer = info?.surface === "web";
  const hasLinks = onServer && info.coopLinks === true;
  const actions = coopActions(session.id);

  // The catch sits before the reset, so a failed action shows its toast and still frees the
  // buttons.
  const run = async (name: "start" | "copy", action: () => Promise<unknown>) => {
    setRunning(name);
    await action().catch(toastError);
    setRunning(null);
  };
  // The order matters: co-op is started before an invite is requested, and the toast comes last so
  // that it appears only once the link is copied. A failure at one step skips the rest and reaches
  // the catch in `run`; nothing here takes back a `start` that went through.
  const copyLink = async () => {
    await actions.start();
    await copyInvite(await actions.invite());
    toast.success("Invite link copied", {
      description: "Anyone with it can ask to join for 24 hours. You let each one in.",
    });
  };

  return (
    <>
      <CoopSectionHeading heading="Co-op" />
      <p className="text-secondary">{startText(info && { onServer, hasLinks })}</p>
      {picking ? (
        <TeammatePicker
          sessionId={session.id}
          taken={[]}
          room={coopMaxGuests}
          onDone={() => setPicking(false)}
        />
      ) : (
        <div className="flex flex-wrap gap-2">
          <Button
            variant="primary"
            leadingIcon={Users}
            disabled={!info || running === "copy"}
            loading={running === "start"}
            onClick={() => (onServer ? setPicking(true) : run("start", actions.start))}
          >
            Start co-op
          </Button>
          {hasLinks && (
            <Button
              leadingIcon={Link}
              disabled={running === "start"}
              loading={running === "copy"}
              onClick={() => run("copy", copyLink)}
            >
              Copy invite link
            </Button>
          )}
        </div>
      )}
    </>
  );
}

/**
 * Undefined means the app info has not loaded, and the text then names neither server nor
 * computer. With `onServer` true and `hasLinks` false, it speaks of teammates on this server only.
 */
function startText(place: { onServer: boolean; hasLinks: boolean } | undefined): string {
  if (!place) return "Work on this session with up to three others.";
  const { onServer, hasLinks } = place;
  if (!onServer)
    return "Work on this session with up to three friends. It keeps running on this computer, and anything risky asks you.";
  return hasLinks
    ? "Work on this session with up to three others: teammates on this server, or anyone you send a link to. It stays yours, and anything risky asks you."
    : "Work on this session with up to three teammates on this server. It stays yours, and anything risky asks you.";
}
