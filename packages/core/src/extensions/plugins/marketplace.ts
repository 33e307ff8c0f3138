import { join } from "node:path";
import { z } from "zod";
import { readTextFile } from "../../fs/read-text-file.ts";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { parseJson } from "../../loose-values.ts";
import { downloadRepo } from "../installs/download-repo.ts";
import { InstallError } from "../installs/install-error.ts";
import { parseMarketplace } from "../installs/repository-source.ts";

/** What may become the name of a folder. */
const Segment = z.string().regex(/^(?!\.{1,2}$)[\w.+-]{1,64}$/);

const GitHubSource = z.object({
  source: z.literal("github"),
  repo: z.string(),
  ref: z.string().optional().catch(undefined),
  /** The very commit that was looked at: one that can't be read must not become another. */
  sha: z
    .string()
    .regex(/^[0-9a-f]{40}$/i)
    .optional(),
  path: z.string().optional().catch(undefined),
});

const MarketplacePlugin = z.object({
  name: Segment,
  description: z.string().optional(),
  version: Segment.optional().catch(undefined),
  /** A path in the marketplace's own repository, another repository, or a kind yet unknown. */
  source: z.union([z.string(), GitHubSource, z.object({ source: z.string() })]),
});
export type MarketplacePlugin = z.infer<typeof MarketplacePlugin>;

const Marketplace = z.object({ name: Segment, plugins: z.array(MarketplacePlugin) });
export type Marketplace = z.infer<typeof Marketplace>;

export interface OfferedPlugin {
  readonly name: string;
  readonly description: string;
  readonly version: string;
  /** Why it can't be installed. */
  readonly unsupported?: string;
}

/** What the marketplace in a GitHub repository offers. */
export async function browseMarketplace(
  repository: string,
  fetch: HttpFetch,
): Promise<{ name: string; plugins: OfferedPlugin[] }> {
  await using download = await downloadRepo(parseMarketplace(repository), fetch);
  const { name, plugins } = await readMarketplaceFile(download.folder);
  return {
    name,
    plugins: plugins.map(({ name, description = "", version = "", source }) => ({
      name,
      description,
      version,
      ...(typeof source !== "string" &&
        source.source !== "github" && { unsupported: unsupported(source.source) }),
    })),
  };
}

export async function readMarketplaceFile(folder: string): Promise<Marketplace> {
  const path = join(folder, ".claude-plugin", "marketplace.json");
  const text = await readTextFile(path).catch(() => "");
  const { data } = Marketplace.safeParse(parseJson(text));
  if (data) return data;
  throw new InstallError("That repository has no valid .claude-plugin/marketplace.json.");
}

export const unsupported = (kind: string) =>
  `Plugins from “${kind}” sources can't be installed yet.`;
