import { existsSync } from "node:fs";
import { join, resolve } from "node:path";

/** The built window UI, which the app's windows, browsers and side panels all get; null before it is built. */
export function uiFolder(): string | null {
  const folder = resolve(import.meta.dirname, "../dist/ui");
  return existsSync(join(folder, "index.html")) ? folder : null;
}
