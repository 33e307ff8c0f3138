import type { Site } from "../../runtime/addresses/address-server.ts";
import { SANDBOX_CSP } from "./content-policy.ts";
import { pathOf } from "./path-of.ts";
import { uiFile } from "./ui-file.ts";

const PAGES: readonly string[] = ["artifact-runtime/index.html", "inline-visual.html"];
const ASSET = /^assets\/[^/]+$/;

/** The pages that run artifacts and visuals, on an address of their own, and what they load. */
export function sandboxedSite(folder: string): Site {
  return async (request) => {
    const path = pathOf(request) ?? "";
    const isPage = PAGES.includes(path);
    const headers = {
      "Access-Control-Allow-Origin": "*",
      ...(isPage && { "Content-Security-Policy": SANDBOX_CSP }),
    };
    const file = isPage || ASSET.test(path) ? await uiFile(folder, path, headers) : null;
    return file ?? new Response("Not found", { status: 404 });
  };
}
