/*
 * Turns a search status into plain sentences, one for the web engines and one line each for news
 * and programming engines. Waiting times are measured from the moment the status was fetched, not
 * from the current clock, so the functions are pure and a text changes only with new data.
 */
import type { SearchStatus } from "@velmora/protocol/rpc/contract-frame";

type Engine = SearchStatus["engines"][number];

const names = (engines: readonly Engine[]) => engines.map(({ name }) => name).join(" and ");

/**
 * Rounds to whole minutes but never below one: 20,000 ms gives "1 minute" and 150,000 ms gives "3
 * minutes".
 */
export function inMinutes(milliseconds: number): string {
  const minutes = Math.max(1, Math.round(milliseconds / 60_000));
  return `${minutes} minute${minutes === 1 ? "" : "s"}`;
}

/** How web search is doing, in a sentence. */
export function searchStatusText(status: SearchStatus | undefined, fetchedAt: number): string {
  if (status && status.mode !== "auto")
    return "Using the search service you set up. Velmora does not fall back to other engines.";

  // With no status yet the list is empty, and the text falls through to "Ready".
  const engines = status?.engines.filter(({ kind }) => kind === "web") ?? [];
  const limited = engines.filter(({ state }) => state === "limited");
  const working = engines.filter(({ state }) => state === "ok");
  // The length check matters, since with no engines both counts are zero and would match.
  if (engines.length > 0 && limited.length === engines.length) {
    // The earliest retry counts, as one engine is enough to search again. An engine without a
    // retry time counts as Infinity, and if none has one the text says "shortly".
    const wait = Math.min(...limited.map(({ retryAt = Infinity }) => retryAt)) - fetchedAt;
    const when = Number.isFinite(wait) && wait !== 0 ? `in about ${inMinutes(wait)}` : "shortly";
    return `Search engines are limiting requests from this computer. Velmora tries again ${when}.`;
  }
  if (working.length > 0) {
    const resting = limited.length > 0 ? `; ${names(limited)} is catching its breath` : "";
    return `Working. Answered by ${names(working)}${resting}.`;
  }
  return "Ready. Velmora picks an engine on the first search.";
}

function engineState({ state, retryAt = 0 }: Engine, fetchedAt: number): string {
  if (state === "ok") return "working";
  if (state === "unknown") return "not used yet";
  // What is neither "ok" nor "unknown" is described as limited, with a time if the retry lies
  // after the fetch.
  return retryAt > fetchedAt ? `limited for about ${inMinutes(retryAt - fetchedAt)}` : "limited";
}

/** One line for each kind of engine that is asked besides the web's. */
export function specialEngineLines(status: SearchStatus | undefined, fetchedAt: number): string[] {
  if (status?.mode !== "auto") return [];
  // A kind without engines adds no line, as flatMap drops its empty array.
  return (["news", "dev"] as const).flatMap((kind) => {
    const engines = status.engines.filter((engine) => engine.kind === kind);
    if (engines.length === 0) return [];
    const states = engines.map((engine) => `${engine.name} ${engineState(engine, fetchedAt)}`);
    return `${kind === "news" ? "News" : "Programming"}: ${states.join(", ")}.`;
  });
}
