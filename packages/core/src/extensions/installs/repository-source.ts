import { SERVICES } from "@velmora/protocol/build";
import { InstallError } from "./install-error.ts";

const { site: SITE } = SERVICES.gitHub;
const DOMAIN = new URL(SITE).hostname;

/** A repository on GitHub. */
export interface Repository {
  readonly owner: string;
  readonly repo: string;
  /** A branch, tag or commit; the default branch without one. */
  readonly ref?: string | undefined;
}

export interface RepositorySource extends Repository {
  /** A folder in it; empty for the whole repository. */
  readonly path: string;
}

const NAMES = String.raw`(?<owner>[\w.-]+)/(?<repo>[\w.-]+?)(?:\.git)?`;
const FORMS = [
  new RegExp(String.raw`^${NAMES}/tree/(?<ref>[\w.-]+)(?<path>/.*)?$`, "s"),
  new RegExp(String.raw`^${NAMES}(?:@(?<ref>[\w.-]+))?(?<path>/.*)?$`, "s"),
];

/** Reads where skills come from, as people type it. */
export function parseSource(text: string): RepositorySource {
  const typed = withoutSite(text.trim());
  for (const form of FORMS) {
    const { owner = "", repo = "", ref, path = "" } = form.exec(typed)?.groups ?? {};
    if (isName(owner) && isName(repo)) {
      return { owner, repo, ref, path: path.replace(/^\/+|\/+$/g, "") };
    }
  }
  throw new InstallError(`Use owner/repo, owner/repo@ref/path, or a ${DOMAIN} URL.`);
}

/** The `owner/repo` of a marketplace, which people may give as an address. */
export function marketplaceName(text: string): string {
  return withoutSite(text.trim()).replace(/(?:\.git|\/)$/, "");
}

export function parseMarketplace(text: string): Repository {
  const [owner = "", repo = "", ...more] = marketplaceName(text).split("/");
  if (isName(owner) && isName(repo) && more.length === 0) return { owner, repo };
  throw new InstallError(`Use owner/repo or a ${DOMAIN} URL for the marketplace.`);
}

const withoutSite = (text: string) =>
  text.startsWith(`${SITE}/`) ? text.slice(SITE.length + 1) : text;

/** Whether an owner or a repository can have this name. It may become that of a folder. */
export const isName = (text: string) => /^[\w.-]+$/.test(text) && !/^\.{1,2}$/.test(text);
