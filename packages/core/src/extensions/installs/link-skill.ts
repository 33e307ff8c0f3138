import { cp, lstat, mkdir, realpath, rm, symlink } from "node:fs/promises";
import { dirname, relative } from "node:path";

/** Makes an installed skill show up in a second folder, unless that has one of its own. */
export async function linkSkill(skillDir: string, link: string): Promise<void> {
  if ((await kindOf(link)) === "other") return;
  await unlinkSkill(link);
  const folder = dirname(link);
  await mkdir(folder, { recursive: true });
  // The system resolves the link from where its folder really lies.
  const target = relative(await realpath(folder), await realpath(skillDir));
  try {
    await symlink(target, link, "dir");
  } catch {
    // Not every Windows account may make links.
    await cp(skillDir, link, { recursive: true });
  }
}

export async function unlinkSkill(link: string): Promise<void> {
  if ((await kindOf(link)) === "link") await rm(link);
}

async function kindOf(path: string): Promise<"link" | "other" | null> {
  const found = await lstat(path).catch(() => null);
  if (!found) return null;
  return found.isSymbolicLink() ? "link" : "other";
}
