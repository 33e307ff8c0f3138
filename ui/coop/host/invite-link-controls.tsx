/*
 * Copies the session's invite link, creating one first if there is none, and shows when it
 * expires. The link in use is the `invite` prop or, failing that, one made here that has not
 * expired. Both buttons run `copy`; the main one passes the link in use, the other passes null to
 * force a new one.
 */
import type { CoopState } from "@velmora/protocol/coop";
import { Check, Link } from "lucide-react";
import { useState } from "react";
import { toastError } from "../../client/toast-error.ts";
import { useBriefly } from "../../client/use-briefly.ts";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { coopActions } from "../../conversation/coop/coop-actions.ts";
import { expiryText } from "../../conversation/coop/coop-texts.ts";
import { Button } from "../../kit/button.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { Tooltip } from "../../kit/tooltip.tsx";
import { copyInvite } from "./copy-invite.ts";

type Invite = NonNullable<CoopState["invite"]>;

export interface InviteLinkControlsProps {
  sessionId: string;
  invite: Invite | null;
  full: boolean;
}

/** Copies the link that people knock with, and makes it where there is none. */
export function InviteLinkControls({ sessionId, invite, full }: InviteLinkControlsProps) {
  const [made, setMade] = useState<Invite | null>(null);
  const [working, setWorking] = useState(false);
  const [copied, setCopied] = useBriefly(1500);
  // The moving clock keeps the expiry text current and lets a link made here drop out once its
  // time has passed.
  const now = useNowTicker(true, 60_000);
  // The prop wins; `made` fills in while the prop is null. The comparison is strict, so a link
  // whose `expiresAt` equals `now` has already expired.
  const current = invite ?? (made && made.expiresAt > now ? made : null);

  const copy = async (link: Invite | null) => {
    setWorking(true);
    try {
      const valid = link ?? (await coopActions(sessionId).invite());
      // Stored before copying: if the copy fails, the next press can reuse this link instead of
      // making another.
      setMade(valid);
      await copyInvite(valid);
      setCopied(true);
    } catch (error) {
      toastError(error);
    }
    setWorking(false);
  };

  // Has to stay below the hooks, which React needs called in the same order on each render.
  if (full) return <p className="text-muted">The session is full: four people at most.</p>;
  return (
    <div className="flex flex-col items-start gap-1.5">
      <Button
        variant="primary"
        leadingIcon={copied ? Check : Link}
        loading={working}
        onClick={() => copy(current)}
      >
        {copied ? "Copied" : "Copy invite link"}
      </Button>
      <p className="text-muted text-sm">
        {current ? (
          <>
            {expiryText(current.expiresAt, now)} ·{" "}
            <Tooltip content="The old link stops working">
              <TextButton disabled={working} onClick={() => copy(null)}>
                Make a new link
              </TextButton>
            </Tooltip>
          </>
        ) : (
          "Anyone with the link can ask to join for 24 h. You let each one in."
        )}
      </p>
    </div>
  );
}
