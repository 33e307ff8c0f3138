/*
 * Chooses between two cards for a connector's request: a form when there is no address, otherwise
 * a card that shows the address and takes a yes or no. Both answer through the same `respond`,
 * with an action of the elicitation and not with a permission's behavior.
 */
import type { ElicitationRequest } from "@velmora/protocol/interactions";
import { ExternalLink } from "lucide-react";
import { openExternal } from "../../client/open-external.ts";
import { Button } from "../../kit/button.tsx";
import { AskCard } from "./ask-card.tsx";
import type { AskProps } from "./ask-props.ts";
import { ElicitationForm } from "./elicitation-form.tsx";

/** What a connector asks of the person: a form to fill in, or an address to open. */
export function ElicitationCard(props: AskProps<ElicitationRequest>) {
  const { url } = props.request;
  // Tests for undefined and not for emptiness, so an empty address still gets the link card, with
  // its open button disabled.
  return url === undefined ? (
    <ElicitationForm {...props} />
  ) : (
    <OpenLinkRequestCard {...props} url={url} />
  );
}

/**
 * Opening and answering are separate steps: “Open link” sends no answer, and “Accept” doesn't open
 * anything.
 */
function OpenLinkRequestCard({
  request,
  url,
  sending,
  respond,
}: AskProps<ElicitationRequest> & { url: string }) {
  const isWebAddress = /^https?:\/\//i.test(url);
  return (
    <AskCard title={`${request.server} asks you to open a link`}>
      <p className="whitespace-pre-wrap">{request.message}</p>
      <p className="break-all rounded-md bg-code-background px-3 py-2 font-mono text-sm">{url}</p>
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" disabled={sending} onClick={() => respond({ action: "accept" })}>
          Accept
        </Button>
        <Button variant="ghost" disabled={sending} onClick={() => respond({ action: "decline" })}>
          Decline
        </Button>
        <span className="flex-1" />
        <Button
          size="sm"
          variant="ghost"
          leadingIcon={ExternalLink}
          disabled={!isWebAddress}
          onClick={() => openExternal(url)}
        >
          Open link
        </Button>
      </div>
    </AskCard>
  );
}
