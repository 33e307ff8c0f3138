import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/** The browser that the machine has, or undefined: tests that need one are skipped without. */
export const chromiumPath = (process.env.PATH ?? "")
  .split(delimiter)
  .map((folder) => join(folder, "chromium"))
  .find(existsSync);
