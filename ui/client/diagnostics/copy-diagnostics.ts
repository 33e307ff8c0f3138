import { copyText } from "../copy-text.ts";
import { collectDiagnostics } from "./collect-diagnostics.ts";
import { formatDiagnostics } from "./format-diagnostics.ts";

/** Puts the diagnostics on the clipboard; null when they couldn't be put there. */
export async function copyDiagnostics(): Promise<string | null> {
  const text = formatDiagnostics(await collectDiagnostics());
  return (await copyText(text)) ? text : null;
}
