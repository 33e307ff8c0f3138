import type { ImageProviderConfig } from "@velmora/protocol/images";
import { rootUrl } from "../../providers/http/api-url.ts";
import type { ProviderAccess } from "../../providers/registry/provider-access.ts";
import type { ImageInstance } from "../media-adapter.ts";

/** A provider as its dialect gets it. */
export function mediaInstance(config: ImageProviderConfig, access: ProviderAccess): ImageInstance {
  const { id, type, name, preset, models = [], workflows = [] } = config;
  // People paste addresses as they find them; dialects add the version to each path.
  const baseUrl = rootUrl(access.baseUrl, "").replace(/\/sdapi$/, "");
  return { id, type, ...(preset && { preset }), name, ...access, baseUrl, models, workflows };
}
