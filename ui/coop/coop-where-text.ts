/*
 * Words the place where a session runs, differently for its host and its guests.
 */
import { possessive } from "../conversation/coop/coop-texts.ts";
import type { CoopView } from "../conversation/coop/coop-view.ts";

/** On whose computer or server the session runs. */
export function coopWhereText({ isHost, state, hostName }: CoopView): string {
  const isHere = state?.via === "server";
  const isServer = state?.hostedOn === "server";
  // Without a state both flags are false, and the text speaks of a computer.
  if (isHost) return isHere || isServer ? "On this server" : "Runs on this computer";
  if (isHere) return `Hosted by ${hostName}`;
  return `Runs on ${possessive(hostName)} ${isServer ? "server" : "computer"}`;
}
