/*
 * Renders up to three independent status lines that concern a shared session, with the button that
 * settles a line where there is one. Who takes part comes from the coop context, while the hosting
 * place, the need for an invite and the passing notice come from the live state. When no condition
 * holds it yields an empty fragment, so a wrapper styled to hide when empty can collapse.
 */
import { useCoop } from "../../conversation/coop/coop-context.ts";
import { requestCoopPopover } from "../../conversation/coop/coop-popover-request.ts";
import { needsInviteText, possessive } from "../../conversation/coop/coop-texts.ts";
import type { SessionState } from "../../conversation/session-state.ts";
import { sessionStores } from "../../conversation/session-stores.ts";
import { Button } from "../../kit/button.tsx";

const lineClass = "flex items-center gap-2 px-2 py-1 text-sm text-secondary";

/** What keeps a shared session from going on, above the message box. */
export function CoopNoticeBand({ live }: { live: SessionState }) {
  // The first notice follows guestsNeedInvite alone. The two hostAway notices exclude each other
  // through needsInvite, so an absent host yields one explanation.
  const { shared, ended, hostAway, hostName, sessionId, state } = useCoop();
  if (!shared || ended || !sessionId) return null;
  // Without coop data both values are undefined: an absent host then gets the wording about a
  // computer and not the one about a server or an invite.
  const { hostedOn, needsInvite } = live.session?.coop ?? {};
  const isServer = hostedOn === "server";
  const host = possessive(hostName);
  return (
    <>
      {state?.guestsNeedInvite && (
        <p role="status" className={lineClass}>
          Your guests can’t find the way back by themselves: send them a new invite link.
          <Button size="xs" variant="ghost" onClick={() => requestCoopPopover(sessionId)}>
            Invite…
          </Button>
        </p>
      )}
      {hostAway && needsInvite && (
        <p role="status" className={lineClass}>
          {needsInviteText(hostName)}
        </p>
      )}
      {hostAway && !needsInvite && (
        <p role="status" className={lineClass}>
          {isServer
            ? `${host} server can’t be reached right now`
            : `${host} computer is asleep or offline`}
          : the session continues when it’s back. Anything you send until then stays in the message
          box.
        </p>
      )}
      {live.coopNotice && (
        <p role="status" className={lineClass}>
          {live.coopNotice}
          <Button
            size="xs"
            variant="ghost"
            onClick={() => sessionStores.showCoopNotice(sessionId, null)}
          >
            Dismiss
          </Button>
        </p>
      )}
    </>
  );
}
