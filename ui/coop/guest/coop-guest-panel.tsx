/*
 * Draws the popover for a guest: where the session runs, who takes part, what this guest can
 * choose, and the way out. Once co-op has ended only a short note is left. Before that, an absent
 * host adds a message, and the role decides between a note for viewers and the choices. Leaving
 * passes through a dialog, then `leave`, and ends at the home route for the session's mode.
 */
import { useNavigate } from "@tanstack/react-router";
import { useState } from "react";
import { tabHomeRoutes } from "../../client/tab-routes.ts";
import { toastError } from "../../client/toast-error.ts";
import { coopActions } from "../../conversation/coop/coop-actions.ts";
import { needsInviteText, possessive } from "../../conversation/coop/coop-texts.ts";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { CoopSection, CoopSectionHeading } from "../coop-headings.tsx";
import { CoopPersonRow } from "../coop-person-row.tsx";
import { coopWhereText } from "../coop-where-text.ts";
import type { CoopPanelProps } from "../host/coop-host-panel.tsx";
import { GuestChoices } from "./guest-choices.tsx";

/** What everybody but the host sees. */
export function CoopGuestPanel({ session, coop }: CoopPanelProps) {
  const { ended, state, hostName, people, me, role, hostAway } = coop;
  const [leaving, setLeaving] = useState(false);
  const navigate = useNavigate();
  // False while there is no state, so no text promises a copy before the setting is known.
  const keepsCopy = state?.settings.guestsKeepCopy === true;

  // The page changes only after leaving has succeeded; a failure keeps the guest here with a
  // toast. As errors are caught inside, the promise that the dialog gets does not reject for them.
  const leave = async () => {
    try {
      await coopActions(session.id).leave();
      await navigate({ to: tabHomeRoutes[session.mode] });
    } catch (error) {
      // Also reached when the navigation fails, and by then the guest has already left.
      toastError(error);
    }
  };

  // The dialog stands outside both branches, so it stays mounted if co-op ends while it is open. A
  // needed invite goes before the words about a sleeping computer or an unreachable server.
  // Viewers get their note even without a state, whereas `GuestChoices` needs one.
  return (
    <>
      <CoopSectionHeading heading="Co-op" {...(!ended && { meta: coopWhereText(coop) })} />
      {ended ? (
        <p className="text-secondary">
          Co-op ended.{keepsCopy && " Your copy of the conversation is in your sidebar."}
        </p>
      ) : (
        <>
          {hostAway && (
            <p role="status" className="text-secondary">
              {session.coop?.needsInvite
                ? needsInviteText(hostName)
                : `${possessive(hostName)} ${
                    state?.hostedOn === "server"
                      ? "server can’t be reached right now."
                      : "computer is asleep or offline."
                  } The session continues when it’s back.`}
            </p>
          )}
          <CoopSection label="People">
            <ul className="flex flex-col gap-1.5">
              {people.map((person) => (
                <CoopPersonRow key={person.id} person={person} me={me} />
              ))}
            </ul>
          </CoopSection>
          {role === "viewer" ? (
            <p className="text-muted">You’re watching. {hostName} decides who can chat.</p>
          ) : (
            state && <GuestChoices session={session} coop={coop} state={state} />
          )}
          <div className="border-t border-subtle pt-2">
            <Button
              variant="ghost"
              className="-ml-3 text-danger-text"
              onClick={() => setLeaving(true)}
            >
              Leave
            </Button>
          </div>
        </>
      )}
      <ConfirmDialog
        open={leaving}
        onOpenChange={setLeaving}
        title={`Leave ${possessive(hostName)} session?`}
        description={
          keepsCopy
            ? "You keep a copy of the conversation in your sidebar."
            : "The session goes from your sidebar. You need a new invite to come back."
        }
        confirmLabel="Leave"
        onConfirm={leave}
      />
    </>
  );
}
