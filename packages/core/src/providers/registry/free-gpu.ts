/*
 * Asks the server which models are loaded, then sends one unload request per model, all at the
 * same time.
 */
import { readJson } from "../../http/read-capped.ts";
import { arr, rec, str } from "../../loose-values.ts";
import { withoutTrailingSlashes } from "../http/api-url.ts";
import type { AdapterDeps } from "../model-adapter.ts";

/** Makes an Ollama server unload its models. It loads each again for its next request. */
export async function freeGpu(
  fetch: AdapterDeps["fetch"],
  baseUrl: string,
  signal: AbortSignal,
): Promise<void> {
  const base = withoutTrailingSlashes(baseUrl);
  const response = await fetch(`${base}/api/ps`, { signal });
  if (!response.ok) {
    // An unread body can hold its connection open, so it is dropped before giving up quietly.
    await response.body?.cancel();
    return;
  }
  const { models } = rec(await readJson(response));
  // A missing or empty name becomes `[]`, which `flatMap` drops.
  const loaded = arr(models).flatMap((model) => str(rec(model).name) || []);
  await Promise.all(
    loaded.map(async (model) => {
      // Without a prompt, a `keep_alive` of 0 makes Ollama unload the model at once.
      const answer = await fetch(`${base}/api/generate`, {
        method: "POST",
        headers: { "content-type": "application/json" },
        body: JSON.stringify({ model, keep_alive: 0 }),
        signal,
      });
      await answer.body?.cancel();
    }),
  );
}
