/*
 * Shows one person who knocks, with the emoji to compare, and passes the host's decision to
 * `onAnswer`. A single state holds the pending answer and drives both buttons until the promise
 * settles.
 */
import type { CoopState } from "@velmora/protocol/coop";
import { useState } from "react";
import { possessive } from "../../conversation/coop/coop-texts.ts";
import { Button } from "../../kit/button.tsx";
import { Fingerprint } from "../fingerprint.tsx";

export interface KnockReviewProps {
  knock: CoopState["knocking"][number];
  /** Shows its own failure. */
  onAnswer: (allow: boolean) => Promise<unknown>;
}

/** Somebody who waits to be let in, with what tells that it is really them. */
export function KnockReview({ knock, onAnswer }: KnockReviewProps) {
  const { name, fingerprint } = knock;
  const [answer, setAnswer] = useState<boolean | null>(null);
  const give = async (allow: boolean) => {
    setAnswer(allow);
    // Relies on a promise that doesn't reject, as a rejection would skip the reset below and leave
    // the buttons locked. The host panel catches failures before they get here.
    await onAnswer(allow);
    setAnswer(null);
  };
  // With `answer` at true, the button for true loads and the one for false is disabled. Null
  // equals neither boolean, so both are then free.
  const button = (allow: boolean) => ({
    loading: answer === allow,
    disabled: answer === !allow,
    onClick: () => give(allow),
  });
  return (
    <section
      aria-label={`${name} wants to join`}
      className="flex flex-col gap-1.5 rounded-lg bg-warning-subtle p-3"
    >
      <p>
        <strong className="font-name wrap-anywhere">{name}</strong> wants to join
      </p>
      <Fingerprint emoji={fingerprint} />
      <p className="text-secondary text-sm">
        The same four emoji show on {possessive(name)} screen. Compare them, over a call or a chat,
        before you let them in.
      </p>
      <div className="mt-1 flex justify-end gap-2">
        <Button variant="ghost" {...button(false)}>
          Decline
        </Button>
        <Button variant="primary" {...button(true)}>
          Let in
        </Button>
      </div>
    </section>
  );
}
