import { appError } from "@velmora/protocol/rpc/jsonrpc";

const UPLOADS_PER_DAY = 100;
const UPLOAD_BYTES_PER_DAY = 200 * 1024 * 1024;

/** How much each guest may attach to a session on one day, in UTC. */
export class UploadQuota {
  readonly #now: () => number;
  #day = "";
  readonly #used = new Map<string, { readonly files: number; readonly bytes: number }>();

  constructor(now: () => number) {
    this.#now = now;
  }

  /** Counts a file, or refuses it. */
  take(participantId: string, size: number): void {
    const day = new Date(this.#now()).toISOString().slice(0, 10);
    if (day !== this.#day) this.#used.clear();
    this.#day = day;
    const { files, bytes } = this.#used.get(participantId) ?? { files: 0, bytes: 0 };
    if (files >= UPLOADS_PER_DAY || bytes + size > UPLOAD_BYTES_PER_DAY) {
      throw appError(
        "rate_limited",
        "You’ve attached as much as a guest may today. It starts again tomorrow.",
      );
    }
    this.#used.set(participantId, { files: files + 1, bytes: bytes + size });
  }
}
