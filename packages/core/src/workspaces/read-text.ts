import type { Workspace } from "./workspace.ts";

/** A file's text; null where there is none, also for a file that can't be read or isn't text. */
export async function readText(runner: Workspace["runner"], path: string): Promise<string | null> {
  try {
    const { content, binary } = await runner.call("fs.read", { path });
    return binary ? null : content;
  } catch {
    return null;
  }
}
