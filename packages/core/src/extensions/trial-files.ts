import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";

/** For tests: writes files below a folder, by path. */
export function trialFiles(folder: string, files: Readonly<Record<string, string>>): void {
  for (const [name, content] of Object.entries(files)) {
    const path = join(folder, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
  }
}
