import { lstat, readdir, rm } from "node:fs/promises";
import { basename, join, relative, sep } from "node:path";
import { z } from "zod";
import { pathOps } from "../../fs/path-ops.ts";
import { readTextFile } from "../../fs/read-text-file.ts";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { parseSkill } from "../discover-skills.ts";
import { type Download, downloadRepo } from "./download-repo.ts";
import { InstallError } from "./install-error.ts";
import type { InstallRecord } from "./install-record.ts";
import { linkSkill, unlinkSkill } from "./link-skill.ts";
import { replaceFolder } from "./replace-folder.ts";
import { parseSource, type RepositorySource } from "./repository-source.ts";

/** Skills may lie so many folders below the one that is asked for. */
const DEPTH = 3;

/** Where an installed skill was taken from. */
export const LockedSkill = z.object({
  source: z.string(),
  sha: z.string(),
  path: z.string(),
  installedAt: z.string(),
});
export type LockedSkill = z.infer<typeof LockedSkill>;

export interface SkillTarget {
  /** The folder that skills are installed in. */
  readonly root: string;
  /** A second one, which gets a link to each of them. */
  readonly linkFrom?: string | undefined;
  readonly lock: InstallRecord<LockedSkill>;
}

interface FoundSkill {
  readonly name: string;
  readonly dir: string;
  /** Within the repository. */
  readonly path: string;
}

/** Installs all skills of a repository, or of a folder in it. Answers their names. */
export async function installSkills(
  text: string,
  target: SkillTarget,
  fetch: HttpFetch,
  /** Overwrites skills of the same names that came from elsewhere. */
  replace = false,
): Promise<string[]> {
  const source = parseSource(text);
  await using download = await downloadRepo(source, fetch);
  const skills = await skillsIn(download, source);
  const locked = await target.lock.read();
  for (const { name } of skills) {
    if (!replace && !locked.has(name) && (await exists(join(target.root, name)))) throw clash(name);
  }

  for (const { name, dir, path } of skills) {
    const installed = join(target.root, name);
    await replaceFolder(dir, installed);
    if (target.linkFrom) await linkSkill(installed, join(target.linkFrom, name));
    locked.set(name, {
      source: `${source.owner}/${source.repo}`,
      sha: download.commit,
      path,
      installedAt: new Date().toISOString(),
    });
  }
  await target.lock.write(locked);
  return [...new Set(skills.map(({ name }) => name))];
}

export async function uninstallSkill(
  name: string,
  { root, linkFrom, lock }: SkillTarget,
): Promise<void> {
  const locked = await lock.read();
  if (!locked.delete(name)) throw new InstallError(`“${name}” wasn't installed by Velmora.`);
  if (linkFrom) await unlinkSkill(join(linkFrom, name));
  await rm(join(root, name), { recursive: true, force: true });
  await lock.write(locked);
}

/** The folders that hold a skill. What lies within one belongs to it. */
async function skillDirs(folder: string, depth: number): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  if (entries.some(({ name }) => name === "SKILL.md")) return [folder];
  if (depth === 0) return [];
  const folders = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith("."));
  const found = folders.map(({ name }) => skillDirs(join(folder, name), depth - 1));
  return (await Promise.all(found)).flat();
}

async function skillsIn(
  { folder }: Download,
  { repo, path }: RepositorySource,
): Promise<FoundSkill[]> {
  const start = join(folder, path);
  const dirs = pathOps().within(start, folder) ? await skillDirs(start, DEPTH) : [];
  if (dirs.length === 0) {
    throw new InstallError(`No SKILL.md found under ${path || "the repository root"}.`);
  }
  return Promise.all(
    dirs.map(async (dir) => {
      const path = relative(folder, dir).split(sep).join("/");
      const text = await readTextFile(join(dir, "SKILL.md")).catch(() => "");
      const skill = await parseSkill(text, path === "" ? repo : basename(dir));
      if (skill) return { name: skill.name, dir, path };
      throw new InstallError(`${path || "The skill"} has no description in its SKILL.md.`);
    }),
  );
}

function clash(name: string): InstallError {
  return new InstallError(
    `A skill named “${name}” is already installed from somewhere else. Install again with replace to overwrite it.`,
    { code: "skill_exists", data: { name } },
  );
}

/** Whatever is there, a broken link too. */
const exists = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  );
