import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";

/** Another process of ours may just be writing. */
const SURELY_LEFT_MS = 60 * 60_000;

/** Removes the files that a crash left half written, named as our writers name theirs. */
export async function sweepTemporary(folders: readonly string[]): Promise<void> {
  for (const folder of folders) {
    const names = await readdir(folder).catch(() => []);
    for (const name of names.filter((each) => /(?:^|\.)[\da-f-]{8,36}\.tmp$/.test(each))) {
      const path = join(folder, name);
      const facts = await stat(path).catch(() => null);
      if (facts?.isFile() && facts.mtimeMs < Date.now() - SURELY_LEFT_MS) {
        await rm(path, { force: true });
      }
    }
  }
}
