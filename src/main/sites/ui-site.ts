/*
 * Serves the UI's build to the window and falls back to `index.html` for paths without an
 * extension, which the app's own routing handles. The extension alone decides: `/chat/a` gets the
 * page, but `/chat/v1.2` counts as a file named `.2` and ends in a 404.
 */
import { extname } from "node:path";
import type { Site } from "../../runtime/addresses/address-server.ts";
import { DESKTOP_CSP, PERMISSIONS_POLICY } from "./content-policy.ts";
import { pathOf } from "./path-of.ts";
import { uiFile } from "./ui-file.ts";

const PAGE_HEADERS = {
  "Content-Security-Policy": DESKTOP_CSP,
  "Permissions-Policy": PERMISSIONS_POLICY,
};

/** The window UI. Whatever isn't one of its files is a place within the app. */
export function uiSite(folder: string): Site {
  return async (request) => {
    const path = pathOf(request);
    const extension = path === null ? "" : extname(path);
    // A path that can't be decoded has the empty extension too, so it gets the page.
    const isPage = extension === "" || extension === ".html";
    const headers = isPage ? PAGE_HEADERS : {};
    const file = path !== null && extension ? await uiFile(folder, path, headers) : null;
    if (file) return file;
    if (!isPage) return new Response("Not found", { status: 404 });
    const page = await uiFile(folder, "index.html", PAGE_HEADERS);
    return page ?? new Response("Velmora’s pages aren’t built yet.", { status: 500 });
  };
}
