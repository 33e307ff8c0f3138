import { join } from "node:path";
import type { AppPaths } from "../runtime/app-paths.ts";

/** The program that recognises speech, which only macOS has; null elsewhere. */
export function speechHelper(
  paths: Pick<AppPaths, "resources" | "isPackaged">,
  env: Readonly<Record<string, string | undefined>>,
  platform: string,
): string | null {
  if (env.VELMORA_SPEECH_HELPER) return env.VELMORA_SPEECH_HELPER;
  if (platform !== "darwin") return null;
  const folder = paths.isPackaged ? "computer" : "native/bin";
  return join(paths.resources, folder, "velmora-speech-darwin");
}
