import { existsSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { AppPaths } from "../../runtime/app-paths.ts";

/** The icon of the app's windows and shortcuts, which only Windows takes from a file. */
export function windowIcon(
  { resources, isPackaged }: Pick<AppPaths, "resources" | "isPackaged">,
  platform: string,
): string | null {
  const file = join(resources, ...(isPackaged ? [] : ["resources"]), "icon.ico");
  return platform === "win32" && existsSync(file) ? file : null;
}

/**
 * A copy of the icon for the person's shortcuts: the app's own folder is another one after each
 * update. Null when there is no icon.
 */
export async function shortcutIcon(icon: string | null, userData: string): Promise<string | null> {
  if (!icon) return null;
  const copy = join(userData, "app-icon.ico");
  const bytes = await readFile(icon);
  const existing = await readFile(copy).catch(() => null);
  if (!existing?.equals(bytes)) await writeFile(copy, bytes);
  return copy;
}
