/** For tests: a provider and a job for it, of which only what matters is given. */
import { HOSTED_DEFAULTS } from "./catalog/capability-table.ts";
import type { ImageInstance, ImageRequest } from "./media-adapter.ts";

/**
 * What the test gives comes last and replaces the defaults.
 */
export function madeInstance(
  type: ImageInstance["type"],
  baseUrl: string,
  more: Partial<ImageInstance> = {},
): ImageInstance {
  const name = "Painter";
  return { id: "p", type, name, baseUrl, headers: {}, models: [], workflows: [], ...more };
}

/**
 * A plain job for one picture. Its signal is its own and never fires, so a test that aborts has to
 * pass another.
 */
export function madeRequest(more: Partial<ImageRequest> = {}): ImageRequest {
  return {
    model: "scripted",
    prompt: "A lighthouse",
    count: 1,
    quality: "standard",
    references: [],
    tuning: {},
    loras: [],
    capabilities: HOSTED_DEFAULTS,
    signal: new AbortController().signal,
    ...more,
  };
}

/**
 * Waits for the end of the events. If they throw, so does this, and what was gathered is lost.
 */
export async function allOf<Item>(items: AsyncIterable<Item>): Promise<Item[]> {
  const all: Item[] = [];
  for await (const item of items) all.push(item);
  return all;
}
