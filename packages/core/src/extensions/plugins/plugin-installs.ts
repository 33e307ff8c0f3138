/*
 * Installs, lists and removes plugins that marketplaces in GitHub repositories offer. An install
 * downloads the marketplace, finds the plugin in its file, takes the folder from that download or
 * from the plugin's own repository, puts it into the cache and then records it in the registry.
 * Listing and removal start from that registry, so a cached folder without an entry doesn't show
 * up in either.
 */
import { rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { pathOps } from "../../fs/path-ops.ts";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { hostFs } from "../host-fs.ts";
import { type Download, downloadRepo } from "../installs/download-repo.ts";
import { InstallError } from "../installs/install-error.ts";
import type { InstallRecord } from "../installs/install-record.ts";
import { replaceFolder } from "../installs/replace-folder.ts";
import { parseMarketplace } from "../installs/repository-source.ts";
import { type PluginSwitches, switchOf } from "./claude-code-plugins.ts";
import { type MarketplacePlugin, readMarketplaceFile, unsupported } from "./marketplace.ts";
import { type PluginRecord, readPlugin } from "./read-plugin.ts";

export const RegisteredPlugin = z.object({
  installPath: z.string(),
  version: z.string(),
  /** The commit that it came from. */
  sha: z.string(),
  installedAt: z.string(),
});
export type RegisteredPlugin = z.infer<typeof RegisteredPlugin>;

export interface PluginTarget {
  /** Holds a folder for each version of each plugin. */
  readonly cache: string;
  readonly registry: InstallRecord<RegisteredPlugin>;
}

/** The plugins that were installed here. */
export async function velmoraPlugins(
  { registry }: PluginTarget,
  switches: PluginSwitches,
): Promise<PluginRecord[]> {
  const plugins = [...(await registry.read())].map(([id, { installPath: root, version }]) =>
    readPlugin(
      { id, root, version, source: "velmora", enabled: switchOf(switches, id) ?? true },
      hostFs,
    ),
  );
  return Promise.all(plugins);
}

/** Installs a plugin that the marketplace in a GitHub repository offers. Answers its id. */
export async function installPlugin(
  repository: string,
  name: string,
  { cache, registry }: PluginTarget,
  fetch: HttpFetch,
): Promise<string> {
  // The download is disposed of when this function ends, so its folder has to be copied or moved
  // before that, also when a later step throws.
  await using marketplace = await downloadRepo(parseMarketplace(repository), fetch);
  const { name: marketplaceName, plugins } = await readMarketplaceFile(marketplace.folder);
  const plugin = plugins.find((offered) => offered.name === name);
  if (!plugin) throw new InstallError(`${marketplaceName} has no plugin named “${name}”.`);

  // Null stands for a plugin inside the marketplace's repository; `await using` accepts it and
  // then has nothing to dispose of.
  await using own = await ownDownload(plugin, fetch);
  const download = own ?? marketplace;
  const { commit: sha } = download;
  // Without a usable version the commit names the folder: `0123456789…` gives `0123456`.
  const version = plugin.version ?? sha.slice(0, 7);
  const installPath = join(cache, marketplaceName, name, version);
  await replaceFolder(await folderOf(plugin, download), installPath);

  const id = `${name}@${marketplaceName}`;
  const installedAt = new Date().toISOString();
  // The entry is written after the folder is in place, so an install that fails on the way
  // registers nothing. A second install under the same id replaces the entry.
  const registered = await registry.read();
  await registry.write(registered.set(id, { installPath, version, sha, installedAt }));
  return id;
}

export async function uninstallPlugin(
  id: string,
  { cache, registry }: PluginTarget,
): Promise<void> {
  const registered = await registry.read();
  const plugin = registered.get(id);
  if (!plugin) throw new InstallError(`“${id}” wasn't installed by Velmora.`);
  // An entry whose path lies elsewhere loses its registration, but that folder stays untouched.
  // With `force`, a folder that is already gone doesn't stop the removal.
  if (pathOps().below(plugin.installPath, cache)) {
    await rm(plugin.installPath, { recursive: true, force: true });
  }
  registered.delete(id);
  await registry.write(registered);
}

/** The repository of a plugin that doesn't lie in its marketplace's. */
async function ownDownload(
  { source }: MarketplacePlugin,
  fetch: HttpFetch,
): Promise<Download | null> {
  if (typeof source === "string") return null;
  // A GitHub source with a malformed `sha` also ends up here: it matches just the schema's last
  // variant, which drops `repo`, so no other commit is fetched in its place.
  if (!("repo" in source)) throw new InstallError(unsupported(source.source));
  // `ada/tools` gives the owner `ada` and the repo `tools`; a missing part becomes an empty text.
  // An exact commit goes before a branch or tag.
  const [owner = "", repo = ""] = source.repo.split("/");
  return downloadRepo({ owner, repo, ref: source.sha ?? source.ref }, fetch);
}

async function folderOf(
  { name, source }: MarketplacePlugin,
  { folder }: Download,
): Promise<string> {
  const isInMarketplace = typeof source === "string";
  // A source without a path gives false or undefined here, which the next step turns into the root
  // of the repository.
  const path = isInMarketplace ? source : "path" in source && source.path;
  const found = join(folder, path || ".");
  // `join` has already resolved the dots, so `./a/../../b` is judged by where it ends up, which is
  // outside.
  if (!pathOps().within(found, folder)) {
    const place = isInMarketplace ? "marketplace" : "repository";
    throw new InstallError(`${name}'s source points outside its ${place}.`);
  }
  // A path that can't be looked up counts as no folder, so both cases end in the same message.
  const isFolder = await stat(found).then(
    (entry) => entry.isDirectory(),
    () => false,
  );
  if (isFolder) return found;
  throw new InstallError(`${name}'s source names a folder that isn't there.`);
}
