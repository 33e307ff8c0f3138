/*
 * Puts the addresses of outside pages together from build constants, so a build with other pages
 * of its own needs no change here.
 */
import { BROWSER_EXTENSION, OWN_PAGES } from "@velmora/protocol/build";

/**
 * The templates add their own slashes; one at the end of `site` or `docs` would be doubled.
 */
const { docs, repository, site } = OWN_PAGES;
const download = `${site}/download/`;

/** The pages outside the app that its menus open. */
export const externalLinks = {
  docs,
  privacy: `${docs}/privacy/`,
  license: `${docs}/license/`,
  github: repository,
  site,
  desktop: `${download}#desktop`,
  cli: `${download}#cli`,
  server: `${download}#server`,
  chrome: `https://chromewebstore.google.com/detail/${BROWSER_EXTENSION.chromiumIds[0]}`,
  firefox: `https://addons.mozilla.org/firefox/addon/${BROWSER_EXTENSION.firefoxId}/`,
  apps: `${site}/apps/`,
} as const;

/**
 * Follows the keys above, so a new entry is allowed here at once.
 */
export type ExternalLink = keyof typeof externalLinks;
