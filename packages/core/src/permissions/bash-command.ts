import { modelText } from "../tools/model-text.ts";
import type { JudgedCall } from "./permission-decision.ts";

/**
 * The command of a call as it will run. The shell gets escaped tags turned back, and the `<` that
 * comes in may begin a here-document; judged as written, `<‹command>` would hide what follows it.
 */
export function bashCommand({ input }: JudgedCall): string | undefined {
  return typeof input.command === "string" ? modelText(input.command) : undefined;
}
