import { SERVICES } from "./build.ts";

/**
 * Hosted services offered as ready-made OpenAI-compatible providers. A saved provider doesn't
 * store its preset: its address tells.
 */
export const PROVIDER_PRESETS = [
  {
    id: "openrouter",
    name: "OpenRouter",
    description:
      "Hundreds of hosted models, some of them free. Connect with your account in one click.",
    baseUrl: `${SERVICES.openRouter.api}/v1`,
    keyUrl: SERVICES.openRouter.keys,
  },
  {
    id: "opencode-zen",
    name: "OpenCode Zen",
    description: "Hosted models through an OpenCode Console key.",
    baseUrl: SERVICES.openCode.api,
    keyUrl: SERVICES.openCode.keys,
  },
] as const;

export type ProviderPresetId = (typeof PROVIDER_PRESETS)[number]["id"];

/** The preset whose service answers at this address, whatever its port and path. */
export function presetOf(baseUrl: string): ProviderPresetId | undefined {
  if (!URL.canParse(baseUrl)) return undefined;
  return idByHost.get(new URL(baseUrl).hostname.replace(/^www\./, ""));
}

const idByHost = new Map(
  PROVIDER_PRESETS.map(({ id, baseUrl }) => [new URL(baseUrl).hostname, id]),
);
