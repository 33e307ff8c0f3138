/*
 * Finds the newest version on an update channel, from a GitHub repository's releases if one is set
 * and otherwise from a feed with a `latest.yml` per channel. For stable, the source's own answer
 * counts; for beta, several candidates are gathered and `highest` picks among them. The requests
 * share the caller's signal, and a failure reaches the caller as a rejection.
 */
import { SERVICES } from "@velmora/protocol/build";
import type { UpdateChannel } from "@velmora/protocol/server-updates";
import { compareVersions } from "@velmora/protocol/versions";
import { arr, rec, str } from "../loose-values.ts";
import { withoutTrailingSlashes } from "../providers/http/api-url.ts";
import { releaseVersion } from "./release-version.ts";

export interface VersionSource {
  /** Where each channel names its newest version; null for none. */
  readonly feed: string | null;
  /** A GitHub repository whose releases count instead, as "owner/repo". */
  readonly repo?: string | undefined;
  /** For that repository. */
  readonly token?: string | undefined;
  readonly fetch: typeof fetch;
}

/** The newest version on a channel. Betas are followed by the release that they led to. */
export async function newestVersion(
  source: VersionSource,
  channel: UpdateChannel,
  signal: AbortSignal,
): Promise<string> {
  const { repo, feed } = source;
  if (repo) {
    const releases = { ...source, repo };
    return channel === "beta" ? newestOfAll(releases, signal) : newestStable(releases, signal);
  }
  if (feed === null) throw new Error("No update feed is set.");
  const named = (of: UpdateChannel) => versionInFeed(feed, of, source.fetch, signal);
  if (channel === "stable") return named("stable");
  // One channel may fail without hiding the other: if beta answers 404 and stable names 1.3.0, the
  // result is 1.3.0.
  const [beta, stable] = await Promise.allSettled([named("beta"), named("stable")]);
  const found = [beta, stable].flatMap((each) => (each.status === "fulfilled" ? each.value : []));
  const newest = highest(found);
  // Nothing is found only if both lookups failed, so the beta's reason is there to tell. The bare
  // error just satisfies the type checker.
  if (newest === undefined) throw beta.status === "rejected" ? beta.reason : new Error();
  return newest;
}

async function versionInFeed(
  feed: string,
  channel: UpdateChannel,
  fetch: VersionSource["fetch"],
  signal: AbortSignal,
): Promise<string> {
  const answer = await fetch(`${withoutTrailingSlashes(feed)}/${channel}/latest.yml`, { signal });
  const text = await answer.text();
  if (!answer.ok) throw new Error(`The update feed answered ${answer.status}.`);
  // Only servers with a feed need it, and its many files take time to load.
  const { parse } = await import("yaml");
  const { version } = rec(parse(text));
  // YAML reads an unquoted 1.2 as a number but 1.2.0 as a string, so both types pass. An empty
  // string doesn't.
  const isNamed = (typeof version === "string" && version) || typeof version === "number";
  if (!isNamed) throw new Error("The update feed names no version.");
  return String(version);
}

type Releases = VersionSource & { readonly repo: string };

/**
 * GitHub leaves drafts and prereleases out of `/latest`, so no filter is needed here.
 */
async function newestStable(source: Releases, signal: AbortSignal): Promise<string> {
  const tag = str(rec(await readReleases(source, "/latest", signal)).tag_name);
  if (!tag) throw new Error(`The newest release of ${source.repo} has no tag.`);
  return tag.replace(/^v/, "");
}

async function newestOfAll(source: Releases, signal: AbortSignal): Promise<string> {
  // Just one page is read, so a version outside these 30 releases isn't seen.
  const releases = arr(await readReleases(source, "?per_page=30", signal)).map(rec);
  // Drafts aren't public yet. Tags that name no version, such as "nightly", become empty lists and
  // vanish in the flattening.
  const versions = releases
    .filter(({ draft }) => draft !== true)
    .flatMap(({ tag_name }) => releaseVersion(str(tag_name) ?? "") ?? []);
  const newest = highest(versions);
  if (newest === undefined) throw new Error(`${source.repo} has no releases.`);
  return newest;
}

async function readReleases(
  { repo, token, fetch }: Releases,
  which: string,
  signal: AbortSignal,
): Promise<unknown> {
  const answer = await fetch(`${SERVICES.gitHub.api}/repos/${repo}/releases${which}`, {
    headers: {
      Accept: "application/vnd.github+json",
      "X-GitHub-Api-Version": "2022-11-28",
      "User-Agent": "Velmora",
      ...(token && { Authorization: `Bearer ${token}` }),
    },
    signal,
  });
  if (answer.ok) return answer.json();
  // The body won't be read, so it is cancelled to let go of the connection.
  await answer.body?.cancel();
  throw new Error(`GitHub answered ${answer.status} for the releases of ${repo}.`);
}

/**
 * Sorts a copy in descending order, so an empty list gives undefined.
 */
function highest(versions: readonly string[]): string | undefined {
  // The first of equals stays in front.
  return versions.toSorted((a, b) => compareVersions(b, a))[0];
}
