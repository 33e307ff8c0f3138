/*
 * Reads and writes the shared instructions as one AGENTS.md in the platform's configuration
 * folder. When the read gives null or undefined, callers get an empty text.
 */
import { join } from "node:path";
import type { HandlerFamily } from "../handler-family.ts";

/** What admins tell the models in every conversation. */
export const instructionHandlers: HandlerFamily = ({ platform, configFiles }) => {
  const file = () => join(platform.configDir, "AGENTS.md");
  return {
    "instructions.get": async () => ({ content: (await configFiles.read(file())) ?? "" }),

    "instructions.set": async ({ content }) => {
      await configFiles.write(file(), content);
      return { ok: true };
    },
  };
};
