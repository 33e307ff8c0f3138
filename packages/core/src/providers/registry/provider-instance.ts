/*
 * Joins a provider's identifying settings with access details worked out beforehand; a limit that
 * the settings leave undefined adds no key to the result, while a limit of 0 is kept.
 */
import type { ProviderConfig } from "@velmora/protocol/settings";
import type { ProviderInstance } from "../model-adapter.ts";
import type { ProviderAccess } from "./provider-access.ts";

/** A provider as its adapter gets it. */
export function providerInstance(config: ProviderConfig, access: ProviderAccess): ProviderInstance {
  const { id, type, name, vramGiB, parallelRequests, modelsAtOnce } = config;
  return {
    id,
    type,
    name,
    ...access,
    ...(vramGiB !== undefined && { vramGiB }),
    ...(parallelRequests !== undefined && { parallelRequests }),
    ...(modelsAtOnce !== undefined && { modelsAtOnce }),
  };
}
