import { OWN_PAGES } from "@velmora/protocol/build";

/** By these headers OpenRouter tells which app a request comes from. */
export const OPENROUTER_ATTRIBUTION = {
  "HTTP-Referer": OWN_PAGES.site,
  "X-OpenRouter-Title": "Velmora",
  "X-Title": "Velmora",
} as const;
