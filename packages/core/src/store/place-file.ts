import { existsSync } from "node:fs";
import { rename, rm } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import { codeOf } from "../code-of.ts";

const RETRIES = 8;
const RETRY_STEP_MS = 15;

/** What a rename answers when another writer or a virus scanner holds the file for a moment. */
const races = new Set(["EPERM", "EACCES", "EBUSY", "EEXIST"]);

export interface PlaceFileDeps {
  readonly rename: (from: string, to: string) => Promise<void>;
  readonly sleep: (milliseconds: number) => Promise<unknown>;
}

/**
 * Moves a finished temporary file to the name that its content gives it. Whoever else placed a file
 * there meanwhile placed the same bytes, so that counts as done.
 */
export async function placeFile(
  temporary: string,
  final: string,
  deps: PlaceFileDeps = { rename, sleep },
): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await deps.rename(temporary, final);
    } catch (error) {
      const placed = existsSync(final);
      const race = races.has(codeOf(error) ?? "");
      if (placed || !race || attempt === RETRIES) {
        await rm(temporary, { force: true });
        if (placed) return;
        throw error;
      }
      await deps.sleep(RETRY_STEP_MS * (attempt + 1));
    }
  }
}
