import type { ImageProviderConfig } from "@velmora/protocol/images";
import type { ProviderAccess } from "../../providers/registry/provider-access.ts";
import type { ImageInstance } from "../media-adapter.ts";

/** A provider as its dialect gets it. */
export function mediaInstance(config: ImageProviderConfig, access: ProviderAccess): ImageInstance {
  const { id, type, name, preset, models = [], workflows = [] } = config;
  return { id, type, ...(preset && { preset }), name, ...access, models, workflows };
}
