import type { SecretStore } from "./secret-store.ts";

/** Shorter values would be found in harmless texts. */
const MIN_CHARS = 8;
const FRESH_MS = 60_000;

/** The values that must not leave in a text to others. They are read again after a minute. */
export function recentSecretValues(
  secrets: Pick<SecretStore, "readableValues">,
  now: () => number = Date.now,
): () => Promise<readonly string[]> {
  let last: { readonly at: number; readonly values: readonly string[] } | undefined;
  return async () => {
    if (!last || now() - last.at >= FRESH_MS) {
      const values = await secrets.readableValues();
      last = { at: now(), values: values.filter((value) => value.length >= MIN_CHARS) };
    }
    return last.values;
  };
}
