import { readFile } from "node:fs/promises";
import { parseJson } from "@velmora/core/loose-values";
import { z } from "zod";

const Folders = z.array(z.string());

/** The folders that the person opened in the desktop app, as they stand now. */
export async function trustedFolders(file: string): Promise<readonly string[]> {
  const text = await readFile(file, "utf8").catch(() => "");
  return Folders.safeParse(parseJson(text)).data ?? [];
}
