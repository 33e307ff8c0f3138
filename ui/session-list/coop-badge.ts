import { isCoopMirror } from "@velmora/protocol/coop";
import type { SessionSummary } from "@velmora/protocol/domain";

export interface CoopBadge {
  readonly label: string;
  /** The same in the middle of a line. */
  readonly hint: string;
  /** Whose session it is; null when it is the person's own. */
  readonly host: string | null;
}

export const isCoopGuest = ({ coop }: Pick<SessionSummary, "coop">) =>
  coop !== undefined && coop.role !== "host";

/** With whom a session is shared; null for one that isn't. */
export function coopBadge({ id, coop }: Pick<SessionSummary, "id" | "coop">): CoopBadge | null {
  const isMirror = coop?.mirror === true || isCoopMirror(id);
  if (!coop && !isMirror) return null;
  if (coop?.role === "host") {
    const hint = hostHint(coop);
    return { label: `C${hint.slice(1)}`, hint, host: null };
  }
  const host = coop?.hostName || "the host";
  const computer = coop?.hostedOn === "server" ? "server" : "computer";
  const place = isMirror ? `on ${host}’s ${computer}` : `with ${host}`;
  return coop?.ended
    ? { label: `Co-op ended, ${place}`, hint: `${place}, co-op ended`, host }
    : { label: `Co-op ${place}`, hint: place, host };
}

function hostHint({ participants, knocking }: NonNullable<SessionSummary["coop"]>): string {
  const [first] = knocking ?? [];
  if (first) return `co-op, ${first.name} wants to join`;
  const others = participants - 1;
  if (others <= 0) return "co-op, nobody joined yet";
  return `co-op with ${others} ${others === 1 ? "other" : "others"}`;
}
