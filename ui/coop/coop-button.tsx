/*
 * Gathers co-op behind one button with a popover: the button shows who takes part and a dot while
 * somebody knocks, the popover one of three panels. The state from `useCoop` picks the panel: the
 * start panel while nothing is shared, then the host's or the guest's. Whether the popover is open
 * is kept here, because knock toasts and requests from elsewhere get a way to open it too.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { Users } from "lucide-react";
import { useState } from "react";
import { useCoop } from "../conversation/coop/coop-context.ts";
import { useCoopPopoverRequest } from "../conversation/coop/coop-popover-request.ts";
import type { CoopView } from "../conversation/coop/coop-view.ts";
import { AvatarStack } from "../kit/avatar-stack.tsx";
import { Button } from "../kit/button.tsx";
import { Icon } from "../kit/icon.tsx";
import { Popover } from "../kit/popover.tsx";
import { CoopGuestPanel } from "./guest/coop-guest-panel.tsx";
import { CoopHostPanel } from "./host/coop-host-panel.tsx";
import { CoopStartPanel } from "./host/coop-start-panel.tsx";
import { useKnockToasts } from "./use-knock-toasts.ts";

/**
 * A single list for all renders, so `useKnockToasts` gets the same reference for as long as nobody
 * knocks.
 */
const nobody: never[] = [];

/** Shows who is in a session, and opens all that concerns working on it together. */
export function CoopButton({ session }: { session: SessionSummary }) {
  const coop = useCoop();
  const [open, setOpen] = useState(false);
  // Only the host of a shared session gets knocks; for others, and while there is no state, the
  // list is empty.
  const knocks = (coop.shared && coop.isHost && coop.state?.knocking) || nobody;
  useKnockToasts(knocks, { isOpen: open, open: () => setOpen(true) });
  useCoopPopoverRequest(session.id, setOpen);
  // Must stay below the hooks, since React needs the same hooks in each render.
  if (session.temporary) return null;

  const people = coop.shared ? coop.people : nobody;
  const label = buttonLabel(coop, knocks[0]?.name);
  return (
    <Popover
      aria-label="Co-op"
      open={open}
      onOpenChange={setOpen}
      className="flex w-[min(344px,calc(100vw-32px))] flex-col gap-3 p-4"
      trigger={
        <Button variant="ghost" size="sm" iconOnly={!people.length} aria-label={label}>
          {people.length > 0 ? <AvatarStack people={people} /> : <Icon icon={Users} />}
          {knocks.length > 0 && (
            <span className="absolute top-0.5 right-0.5 size-2 rounded-full bg-warning ring-2 ring-background" />
          )}
        </Button>
      }
    >
      {!coop.shared ? (
        <CoopStartPanel session={session} />
      ) : coop.isHost ? (
        <CoopHostPanel session={session} coop={coop} />
      ) : (
        <CoopGuestPanel session={session} coop={coop} />
      )}
    </Popover>
  );
}

/**
 * Gives the button its accessible name. A knock goes before the list of people, and only the first
 * who knocks is named. With Ann and this person in the session the result is "Co-op: Ann, you".
 */
function buttonLabel({ shared, people, me }: CoopView, knocker: string | undefined): string {
  if (knocker !== undefined) return `Co-op: ${knocker} wants to join`;
  if (!shared || !people.length) return "Co-op";
  return `Co-op: ${people.map(({ id, name }) => (id === me ? "you" : name)).join(", ")}`;
}
