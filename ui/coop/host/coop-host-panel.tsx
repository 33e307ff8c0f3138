/*
 * Lays out the host's controls for a running co-op session, from the people who knock down to
 * ending it. What it shows comes from `coop`; the only local state is whether the teammate picker
 * and the end dialog are open. Actions called here go through `coopActions` and turn a failure
 * into a toast. `coop.state` may be missing, and the parts that need it are then left out or use a
 * fallback.
 */
import { participantUserId } from "@velmora/protocol/coop";
import type { SessionSummary } from "@velmora/protocol/domain";
import { UserPlus } from "lucide-react";
import { useState } from "react";
import { toastError } from "../../client/toast-error.ts";
import { coopActions } from "../../conversation/coop/coop-actions.ts";
import type { CoopView } from "../../conversation/coop/coop-view.ts";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { CoopSection, CoopSectionHeading } from "../coop-headings.tsx";
import { CoopPersonRow } from "../coop-person-row.tsx";
import { coopMaxGuests } from "../coop-roles.ts";
import { coopWhereText } from "../coop-where-text.ts";
import { NavigatorToggle } from "../navigator-toggle.tsx";
import { TracksSection } from "../tracks/tracks-section.tsx";
import { CoopGuestSettings } from "./coop-guest-settings.tsx";
import { InviteLinkControls } from "./invite-link-controls.tsx";
import { KnockReview } from "./knock-review.tsx";
import { TeammatePicker } from "./teammate-picker.tsx";

/**
 * The guest's choices take these props too, and add a `state` that must be present.
 */
export interface CoopPanelProps {
  session: SessionSummary;
  coop: CoopView;
}

/** From here the host decides who is in the session and what they may do. */
export function CoopHostPanel({ session: { id, mode }, coop }: CoopPanelProps) {
  const { state, people, me } = coop;
  const [picking, setPicking] = useState(false);
  // Opens the confirmation only; `end` runs once the host confirms.
  const [ending, setEnding] = useState(false);
  const { admit, settings, end } = coopActions(id);

  const guests = people.filter(({ role }) => role !== "host");
  // Places still free. If the maximum is 3 and two guests are in, this is 1. The checks below use
  // `<= 0`, so a count above the maximum is treated as full as well.
  const room = coopMaxGuests - guests.length;
  // A missing `state` counts as relay too, so the teammate picker is offered only once the state
  // says "server".
  const isOverRelay = state?.via !== "server";
  // Over the relay the link controls are there in any case; on a server they depend on `invites`.
  const hasLinks = isOverRelay || state?.invites === true;
  // A guest whose id yields no user id adds an empty array, which `flatMap` drops. The picker uses
  // the rest to leave out people who are in already.
  const accounts = guests.flatMap((guest) => participantUserId(guest.id) ?? []);

  return (
    <>
      <CoopSectionHeading heading="Co-op" meta={coopWhereText(coop)} />
      {state?.knocking.map((knock) => (
        <KnockReview
          key={knock.id}
          knock={knock}
          onAnswer={(allow) => admit(knock.id, allow).catch(toastError)}
        />
      ))}
      {hasLinks && (
        <InviteLinkControls sessionId={id} invite={state?.invite ?? null} full={room <= 0} />
      )}
      {!isOverRelay &&
        (picking ? (
          <TeammatePicker
            sessionId={id}
            taken={accounts}
            room={room}
            onDone={() => setPicking(false)}
          />
        ) : (
          <Button
            leadingIcon={UserPlus}
            disabled={room <= 0}
            onClick={() => setPicking(true)}
            className="self-start"
          >
            Invite a teammate
          </Button>
        ))}
      <CoopSection label="People">
        <ul className="flex flex-col gap-1.5">
          {people.map((person) => (
            <CoopPersonRow
              key={person.id}
              person={person}
              me={me}
              hostControls={person.role === "host" ? undefined : id}
            />
          ))}
        </ul>
        {!guests.length && (
          <p className="text-muted text-sm">{aloneText({ isOverRelay, hasLinks })}</p>
        )}
      </CoopSection>
      {state && (
        <>
          <CoopGuestSettings
            settings={state.settings}
            onChange={(changes) => settings(changes).catch(toastError)}
          />
          <NavigatorToggle sessionId={id} coop={coop} />
          {mode === "code" && <TracksSection sessionId={id} coop={coop} />}
        </>
      )}
      <div className="border-t border-subtle pt-2">
        <Button variant="ghost" className="-ml-3 text-danger-text" onClick={() => setEnding(true)}>
          End co-op
        </Button>
      </div>
      <ConfirmDialog
        open={ending}
        onOpenChange={setEnding}
        title="End co-op?"
        description={endText(guests.length, state?.settings.guestsKeepCopy)}
        confirmLabel="End co-op"
        onConfirm={() => end().catch(toastError)}
      />
    </>
  );
}

/**
 * Chooses the line shown while there are no guests, by the ways in that the panel offers. The
 * relay must be tested first: `hasLinks` is true there as well, and the text would otherwise
 * suggest adding a teammate, which has no button over the relay.
 */
function aloneText({ isOverRelay, hasLinks }: { isOverRelay: boolean; hasLinks: boolean }): string {
  if (isOverRelay) return "Nobody has joined yet. Send the link to whoever you want to work with.";
  return hasLinks
    ? "Nobody else is here yet. Add a teammate, or send the link to someone elsewhere."
    : "Nobody else is here yet.";
}

/**
 * The default for `keepCopy` covers a missing `state`, so no copy is promised without settings
 * that say so. With two guests and `keepCopy` true, the text reads "Everyone else leaves this
 * session and keeps a copy of the conversation. It stays yours."
 */
function endText(guests: number, keepCopy = false): string {
  if (!guests) return "The invite link stops working and the session is yours alone again.";
  const copy = keepCopy ? " and keeps a copy of the conversation" : "";
  return `Everyone else leaves this session${copy}. It stays yours.`;
}
