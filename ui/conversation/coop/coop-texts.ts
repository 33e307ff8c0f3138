import type { CoopState } from "@velmora/protocol/coop";

export function typingText(names: readonly string[]): string | null {
  const [first, second] = names;
  if (first === undefined) return null;
  if (second === undefined) return `${first} is typing…`;
  if (names.length === 2) return `${first} and ${second} are typing…`;
  return `${names.length} people are typing…`;
}

/** What a guest used of the host's models today, against the host's caps. */
export function sharedUseText({ sharedUse, settings }: CoopState): string | null {
  if (!sharedUse) return null;
  const { requests, spentUsd } = sharedUse;
  const { sharedRequestsPerDay: requestCap, sharedSpendPerDayUsd: spendCap } = settings;
  const count =
    requestCap === null
      ? `${requests} ${requests === 1 ? "request" : "requests"} today`
      : `${requests} of ${requestCap} today`;
  if (spendCap === null) return count;
  return `${count} · $${spentUsd.toFixed(2)} of $${spendCap.toFixed(2)}`;
}

export function expiryText(expiresAt: number, now: number): string {
  const minutes = Math.floor((expiresAt - now) / 60_000);
  if (minutes >= 60) return `Expires in ${Math.round(minutes / 60)} h`;
  if (minutes >= 1) return `Expires in ${minutes} min`;
  return expiresAt > now ? "Expires in under a minute" : "Expired";
}

/** "2:05" for what is left until a time. */
export function countdownText(until: number, now: number): string {
  const seconds = Math.max(0, Math.ceil((until - now) / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

/** For a guest whose way to the host is gone. */
export const needsInviteText = (hostName: string) =>
  `This session can’t be reached any more. Ask ${hostName} for a new invite link.`;

export const possessive = (name: string) => `${name}’s`;

/** The session's own page and the window both tell of a knock; the later notice replaces the earlier. */
export const knockToastId = (knockId: string) => `coop-knock:${knockId}`;
