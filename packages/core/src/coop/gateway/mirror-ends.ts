import type { SessionSnapshot } from "@velmora/protocol/domain";
import { mapAtMost } from "../../map-at-most.ts";
import { blobsOf, withoutBlobs } from "../lanes/blob-refs.ts";
import type { CoopGatewayDeps } from "./gateway-deps.ts";
import type { HostBlobs } from "./host-blobs.ts";
import type { Mirror } from "./mirror.ts";
import type { Mirrors } from "./mirrors.ts";
import { choiceSecretId } from "./model-choice.ts";

export interface MirrorEndsDeps extends CoopGatewayDeps {
  readonly mirrors: Mirrors;
  readonly hostBlobs: HostBlobs;
}

interface Ending {
  /** The person may keep the conversation. */
  readonly copy: boolean;
  readonly reason: "declined" | "removed" | "ended" | "left";
}

/** A host that doesn't answer can't keep anybody from leaving. */
const ANSWER_TIMEOUT_MS = 10_000;
const SNAPSHOT_TIMEOUT_MS = 30_000;
const BLOBS_AT_ONCE = 4;

/** How joined sessions end for the person. */
export class MirrorEnds {
  readonly #deps: MirrorEndsDeps;

  constructor(deps: MirrorEndsDeps) {
    this.#deps = deps;
  }

  async leave(mirror: Mirror, keepCopy = true): Promise<void> {
    const signal = AbortSignal.timeout(ANSWER_TIMEOUT_MS);
    const asked = keepCopy ? mirror.reachable?.call("coop.state", {}, { signal }) : null;
    const state = (await asked?.catch(() => null)) ?? mirror.state;
    const mayKeep = mirror.admitted && state?.settings.guestsKeepCopy === true;
    await this.end(mirror, { copy: keepCopy && mayKeep, reason: "left" });
  }

  /** The person no longer wants to see it. */
  async forget(mirror: Mirror): Promise<void> {
    if (!mirror.ended) await this.leave(mirror, false);
    this.#deps.mirrors.remove(mirror.membership.userId, mirror.id);
  }

  async end(mirror: Mirror, { copy, reason }: Ending): Promise<void> {
    if (mirror.ended) return;
    mirror.ended = true;
    mirror.retries.abort();
    mirror.link?.stopServing();
    const copySessionId = copy && reason !== "declined" ? await this.#keepCopy(mirror) : null;
    if (reason === "left" && mirror.connected) await sayGoodbye(mirror);
    mirror.link?.close();
    mirror.connected = false;
    if (mirror.id !== "") this.#ended(mirror, reason, copySessionId);
  }

  #ended(mirror: Mirror, reason: Ending["reason"], copySessionId: string | null): void {
    const { mirrors, secrets, now = Date.now } = this.#deps;
    const { id, userId, pskSecret } = mirror.membership;
    mirrors.update(mirror, { endedAt: now(), copySessionId });
    try {
      secrets.delete(pskSecret);
      secrets.delete(choiceSecretId(pskSecret));
    } catch {
      // It opens nothing any more.
    }
    if (reason === "declined") {
      mirrors.remove(userId, id);
      return;
    }
    mirrors.tell(mirror, { type: "presence", participants: [] });
    // The copy takes its place.
    if (copySessionId === null) mirrors.changed(mirror);
    else mirrors.hide(userId, id);
  }

  /** Answers the copy's id, or null when there is nothing to copy or it can't be kept. */
  async #keepCopy(mirror: Mirror): Promise<string | null> {
    const { saveCopy, log } = this.#deps;
    const { userId, title } = mirror.membership;
    try {
      const snapshot = await this.#freshest(mirror);
      return snapshot && (await saveCopy(userId, await this.#withFiles(mirror, snapshot), title));
    } catch (error) {
      log("keeping a copy of a co-op session failed", error);
      return null;
    }
  }

  async #freshest(mirror: Mirror): Promise<SessionSnapshot | null> {
    const signal = AbortSignal.timeout(SNAPSHOT_TIMEOUT_MS);
    const asked = mirror.connected
      ? mirror.link?.client.call("coop.subscribe", {}, { signal })
      : null;
    return (await asked?.catch(() => null)) ?? mirror.snapshot;
  }

  /**
   * Brings the conversation's files here. On a server the copy must not name those that didn't come:
   * they may be other people's, and whoever has a conversation may read what it shows.
   */
  async #withFiles(mirror: Mirror, snapshot: SessionSnapshot): Promise<SessionSnapshot> {
    const { hostBlobs, rights } = this.#deps;
    const missing = new Set<string>();
    await mapAtMost(BLOBS_AT_ONCE, [...blobsOf(snapshot.messages)], async (sha256) => {
      const isHere = await hostBlobs.isHere(mirror.membership.userId, sha256);
      if (!isHere && !(await hostBlobs.fetchFrom(mirror, sha256))) missing.add(sha256);
    });
    if (rights === null || missing.size === 0) return snapshot;
    return { ...snapshot, messages: withoutBlobs(snapshot.messages, missing) };
  }
}

async function sayGoodbye({ link }: Mirror): Promise<void> {
  const signal = AbortSignal.timeout(ANSWER_TIMEOUT_MS);
  await link?.client.call("coop.leave", {}, { signal }).catch(() => {});
}
