/*
 * Builds a search service for a test on top of scripted engines and a scripted clock, and hands
 * back all of them with a shorthand for searching. The given dependencies are spread last, so a
 * test can replace any default.
 */
import { SearchEngines, type WebPage } from "@velmora/testkit/search-engines/search-engines";
import { onTestFinished } from "vitest";
import type { SearchInput } from "../agent/tool-services.ts";
import { endpointsUnder } from "../backend/areas/search-dependencies.ts";
import { plainHttpFetch } from "../http/plain-http-fetch.ts";
import { ScriptedClock } from "../scripted-clock.ts";
import { SearchService, type SearchServiceDeps } from "./search-service.ts";

/** For tests: web search over scripted engines until the test ends. */
export async function trialSearch(web: readonly WebPage[], deps: Partial<SearchServiceDeps> = {}) {
  const engines = await SearchEngines.start(web);
  // Registered right after the start, so the engines are closed even if a later step fails. Vitest
  // needs a running test for this, so call the helper inside one.
  onTestFinished(() => engines.close());
  // A constant takes chance out of the runs. If the test passes a clock of its own, the service
  // uses that one and not the one returned here.
  const clock = Object.assign(new ScriptedClock(), { random: () => 0 });
  const service = new SearchService({
    fetch,
    exactFetch: plainHttpFetch(fetch, { encryptedToo: true }),
    config: async () => ({ provider: "auto" }),
    topic: async () => null,
    secretValues: async () => [],
    endpoints: endpointsUnder(engines.url),
    clock,
    ...deps,
  });
  const search = (input: SearchInput | string, signal = new AbortController().signal) =>
    service.search(typeof input === "string" ? { query: input } : input, signal);
  return { engines, clock, service, search };
}

/** So many pages on different sites, whose titles all hold the word. */
export const pagesAbout = (word: string, count: number, page: Partial<WebPage> = {}): WebPage[] =>
  Array.from({ length: count }, (_, index) => ({
    title: `What people say about ${word}, part ${index}`,
    url: `https://site-${index}.example/${word}`,
    ...page,
  }));
