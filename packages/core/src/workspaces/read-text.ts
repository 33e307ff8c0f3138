import { MAX_TEXT_BYTES } from "../fs/read-text-file.ts";
import { messageOf } from "../message-of.ts";
import { unlessMissing } from "./unless-missing.ts";
import type { Workspace } from "./workspace.ts";

/**
 * A file's text; null where there is none, also for a file that can't be read or isn't text.
 * `refused` hears why, if there is one.
 */
export async function readText(
  runner: Workspace["runner"],
  path: string,
  refused: (reason: string) => void = () => {},
): Promise<string | null> {
  const request = { path, maxBytes: MAX_TEXT_BYTES };
  try {
    const file = await unlessMissing(runner.call("fs.read", request));
    return !file || file.binary ? null : file.content;
  } catch (error) {
    refused(messageOf(error));
    return null;
  }
}
