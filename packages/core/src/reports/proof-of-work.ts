import { hash } from "node:crypto";
import { setImmediate as othersTurn } from "node:timers/promises";
import { leadingZeroBits, powInput } from "@velmora/protocol/report-proof";
import type { ReportChallenge } from "@velmora/protocol/reports";

const MAX_TRIES = 2 ** 27;
/** After so many tries everybody else's requests are served. */
const SLICE = 4096;

/** Answers null when this computer would need too long. */
export async function findNonce(
  { challenge, bits }: Pick<ReportChallenge, "challenge" | "bits">,
  contentHash: string,
  signal: AbortSignal,
): Promise<string | null> {
  for (let tried = 0; tried < MAX_TRIES; tried += 1) {
    if (tried > 0 && tried % SLICE === 0) {
      signal.throwIfAborted();
      await othersTurn();
    }
    const nonce = tried.toString(36);
    const digest = hash("sha256", powInput(challenge, contentHash, nonce), "buffer");
    if (leadingZeroBits(digest) >= bits) return nonce;
  }
  return null;
}
