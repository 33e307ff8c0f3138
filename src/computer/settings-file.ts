import { readFile } from "node:fs/promises";
import { replaceFile } from "@velmora/core/fs/replace-file";
import { parseJson } from "@velmora/core/loose-values";
import { ComputerSettings } from "@velmora/protocol/computer";
import { seededDenied } from "./apps/seeded-denied.ts";

/** What the person set for computer use. A file that can't be used counts as none. */
export async function readComputerSettings(
  path: string,
  platform: string,
): Promise<ComputerSettings> {
  const fresh = { denied: seededDenied(platform) };
  const content = parseJson(await readFile(path, "utf8").catch(() => ""));
  const saved = ComputerSettings.safeParse(content ?? fresh);
  return saved.data ?? ComputerSettings.parse(fresh);
}

/** Fails without writing when the change gives settings that can't be. */
export async function changeComputerSettings(
  path: string,
  change: (settings: ComputerSettings) => ComputerSettings,
  platform: string,
): Promise<ComputerSettings> {
  const settings = ComputerSettings.parse(change(await readComputerSettings(path, platform)));
  await replaceFile(path, `${JSON.stringify(settings, null, 2)}\n`);
  return settings;
}
