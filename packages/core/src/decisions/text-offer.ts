import { SERVICES } from "@velmora/protocol/build";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { isLocalServer } from "../providers/model-server.ts";
import type { Dialect } from "./decision-target.ts";

/** How a provider of text models is asked for its decision models. */
export interface TextOffer {
  readonly listing: "fixed" | "ollama" | "local" | "openrouter" | "requesty" | "none";
  readonly dialect: Dialect;
  readonly local: boolean;
  readonly ollama: boolean;
}

/**
 * What a provider of text models can do for decisions; null for one that can't make any.
 * @param named also those that list no decision models, of which an admin may name one
 */
export function textOffer(
  { type, baseUrl }: Pick<ProviderConfig, "type" | "baseUrl">,
  named: boolean,
): TextOffer | null {
  const local = isLocalServer(baseUrl);
  const host = hostOf(baseUrl);
  const hosted = { dialect: "systemone", local: false, ollama: false } as const;
  const probed = { listing: "local", dialect: "auto", local, ollama: false } as const;
  const other: TextOffer | null = named ? { ...probed, listing: "none" } : null;
  switch (type) {
    case "ollama":
      return { listing: "ollama", dialect: "systemone", local, ollama: true };
    case "llamacpp":
      return probed;
    case "openai":
      if (host !== OPENAI) return other;
      return { ...hosted, listing: "fixed", dialect: "openai-decisions" };
    case "openai-compatible":
      if (host === OPENROUTER) return { ...hosted, listing: "openrouter" };
      if (host === REQUESTY) return { ...hosted, listing: "requesty" };
      return local ? probed : other;
    default:
      return null;
  }
}

const hostOf = (baseUrl: string) => URL.parse(baseUrl)?.hostname;

const OPENAI = hostOf(SERVICES.openAi.api);
const OPENROUTER = hostOf(SERVICES.openRouter.api);
const REQUESTY = hostOf(SERVICES.requesty.api);
