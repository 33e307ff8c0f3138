import type { ImageProviderPreset } from "@velmora/protocol/image-presets";
import type { ProviderType } from "@velmora/protocol/models";
import { presetOf } from "@velmora/protocol/provider-presets";
import type { ProviderConfig } from "@velmora/protocol/settings";

/** The text providers whose key a media service takes too. */
export function keySharingProviders(
  { sharesKeyWith, baseUrl }: ImageProviderPreset,
  providers: readonly ProviderConfig[],
): ProviderConfig[] {
  return providers.filter(
    ({ type, apiKey, baseUrl: address }) =>
      type === sharesKeyWith &&
      apiKey &&
      (type === "openai" || computerOf(address) === computerOf(baseUrl)),
  );
}

/** They run elsewhere; a lent provider even on somebody else's computer. */
const elsewhere: readonly ProviderType[] = [
  "anthropic",
  "openai",
  "chatgpt",
  "copilot",
  "claude-code",
  "mistral",
  "mistral-vibe",
  "shared",
];

export interface GpuPartner {
  readonly id: string;
  readonly name: string;
  readonly isSameComputer: boolean;
}

/** The text providers that may run on the same GPU, those at the same computer first. */
export function gpuPartners(baseUrl: string, providers: readonly ProviderConfig[]): GpuPartner[] {
  const here = computerOf(baseUrl);
  return providers
    .filter((each) => !elsewhere.includes(each.type) && !presetOf(each.baseUrl))
    .map(({ id, name, baseUrl: address }) => ({
      id,
      name,
      isSameComputer: here !== undefined && computerOf(address) === here,
    }))
    .toSorted((one, other) => Number(other.isSameComputer) - Number(one.isSameComputer));
}

function computerOf(address: string): string | undefined {
  const host = URL.parse(address)?.hostname.toLowerCase();
  if (!host) return undefined;
  const isHere = /^(localhost|.*\.localhost|\[::1\]|0\.0\.0\.0|127\..*)$/.test(host);
  return isHere ? "localhost" : host;
}
