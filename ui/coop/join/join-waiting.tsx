/*
 * What a person sees between asking to join and the host's answer: a spinner, the fingerprint to
 * compare and a way to cancel. It does not watch for the answer itself, so the parent has to
 * replace it once there is one.
 */
import { possessive } from "../../conversation/coop/coop-texts.ts";
import { Button } from "../../kit/button.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { Fingerprint } from "../fingerprint.tsx";

export interface JoinWaitingProps {
  hostName: string;
  /**
   * While undefined, grey squares hold its place, labelled as one image so that a screen reader
   * hears that it isn't known yet. An empty array counts as known and goes to Fingerprint.
   */
  fingerprint: readonly string[] | undefined;
  /**
   * Reports the click and nothing more; ending the wait is up to the parent.
   */
  onCancel: () => void;
}

/** At the door, with what tells the host that it is really this person. */
export function JoinWaiting({ hostName, fingerprint, onCancel }: JoinWaitingProps) {
  return (
    <>
      <header className="flex items-center gap-2.5">
        <Spinner />
        <h1 className="min-w-0 font-name text-lg wrap-anywhere">
          Waiting for {hostName} to let you in…
        </h1>
      </header>
      <div className="grid place-items-center rounded-lg bg-fill-ghost-hover py-5">
        {fingerprint ? (
          <Fingerprint emoji={fingerprint} size="lg" />
        ) : (
          <div role="img" aria-label="Fingerprint not known yet" className="flex gap-2">
            {[1, 2, 3].map((square) => (
              <span key={square} className="size-10 rounded-md bg-fill-ghost-selected" />
            ))}
          </div>
        )}
      </div>
      <p className="text-secondary">
        The same four emoji show on {possessive(hostName)} screen. Compare them over a call or a
        chat, so you both know it’s you.
      </p>
      <Button className="self-end" onClick={onCancel}>
        Cancel
      </Button>
    </>
  );
}
