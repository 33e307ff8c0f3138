import { readFile, rm, writeFile } from "node:fs/promises";
import { z } from "zod";

/** The last version that a server tried to install by itself, and when. */
const InstallAttempt = z.object({ target: z.string(), at: z.number() });
export type InstallAttempt = z.infer<typeof InstallAttempt>;

/** Outlives the restart with which an installation ends. */
export interface InstallMemory {
  load(): Promise<InstallAttempt | null>;
  /** Null forgets it. */
  save(attempt: InstallAttempt | null): Promise<void>;
}

export function installMemory(file: string): InstallMemory {
  return {
    load: async () => {
      try {
        return InstallAttempt.parse(JSON.parse(await readFile(file, "utf8")));
      } catch {
        // No file, or one that a crash cut off: nothing is known to have been tried.
        return null;
      }
    },
    save: (attempt) =>
      attempt ? writeFile(file, JSON.stringify(attempt)) : rm(file, { force: true }),
  };
}
