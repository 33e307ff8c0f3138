import { createHash } from "node:crypto";
import type { CoopGatewayDeps } from "./gateway-deps.ts";
import type { Mirror } from "./mirror.ts";

const FETCH_TIMEOUT_MS = 60_000;

export type HostBlobsDeps = Pick<CoopGatewayDeps, "blobs" | "rights">;

/** Brings the files of joined sessions here when somebody wants them. */
export class HostBlobs {
  readonly #deps: HostBlobsDeps;
  readonly #mirrors: Iterable<Mirror>;

  constructor(deps: HostBlobsDeps, mirrors: Iterable<Mirror>) {
    this.#deps = deps;
    this.#mirrors = mirrors;
  }

  /** Null, on a person's own computer, asks every host. */
  async fetch(userId: string | null, sha256: string): Promise<boolean> {
    if (await this.isHere(userId, sha256)) return true;
    if (this.#deps.rights && userId === null) return false;
    for (const mirror of [...this.#mirrors]) {
      const isAsked = userId === null || mirror.membership.userId === userId;
      if (isAsked && mirror.reachable && (await this.fetchFrom(mirror, sha256))) return true;
    }
    return false;
  }

  /** Whether the file is stored here, and the person may see it. */
  async isHere(userId: string | null, sha256: string): Promise<boolean> {
    const { blobs, rights } = this.#deps;
    if (!blobs.has(sha256)) return false;
    return rights === null || (userId !== null && (await rights.canRead(userId, sha256)));
  }

  /** Also of a session that has just ended, as long as its host answers. */
  async fetchFrom(mirror: Mirror, sha256: string): Promise<boolean> {
    const { blobs, rights } = this.#deps;
    const signal = AbortSignal.timeout(FETCH_TIMEOUT_MS);
    const file = await mirror.link?.client
      .call("blob.get", { sha256 }, { signal })
      .catch(() => null);
    if (!file) return false;
    const bytes = Buffer.from(file.dataBase64, "base64");
    // The host could send anything under the name of a file that others here trust.
    if (createHash("sha256").update(bytes).digest("hex") !== sha256) return false;
    await blobs.put(bytes, file.mime);
    rights?.grant(mirror.membership.userId, sha256);
    return true;
  }
}
