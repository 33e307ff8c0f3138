import { constants } from "node:fs";
import { open } from "node:fs/promises";

/** No text that people write for agents is longer. */
export const MAX_TEXT_BYTES = 4 * 1024 * 1024;

/**
 * The text of a file that anybody may have put there. Fails for one that would never end or fill the
 * memory: a named pipe without a writer holds one of the few threads that read all files.
 */
export async function readTextFile(path: string): Promise<string> {
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const stats = await file.stat();
    // The system has its own words for a folder.
    if (!stats.isFile() && !stats.isDirectory()) throw new Error("it is no regular file");
    if (stats.size > MAX_TEXT_BYTES) throw new Error("it is larger than 4 MB");
    return await file.readFile("utf8");
  } finally {
    await file.close();
  }
}
