import type { ProviderInstance } from "./model-adapter.ts";

/** Shorter values, such as a version header, would mask ordinary words. */
const SHORTEST_SECRET = 8;

/** Masks a provider's key and header values in what it answered, before anybody reads it. */
export function redact(
  text: string,
  instance: Pick<ProviderInstance, "apiKey" | "headers">,
): string {
  const values = [instance.apiKey ?? "", ...Object.values(instance.headers)];
  // Services quote the key alone, without the scheme that the header has before it.
  const keys = values.map((value) => value.replace(/^bearer\s+/i, ""));
  return (
    [...values, ...keys]
      .filter((secret) => secret.length >= SHORTEST_SECRET)
      // A secret may hold another one: masking that first would leave the rest readable.
      .sort((a, b) => b.length - a.length)
      .reduce((masked, secret) => masked.replaceAll(secret, "***"), text)
  );
}
