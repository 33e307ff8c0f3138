import type { ImageInstance } from "../media-adapter.ts";

/**
 * For an address that the service's own answer named, before a request takes the key there.
 * @param alsoOwn the names of further hosts that belong to the service
 * @returns the address unchanged
 */
export function assertOwnHost(
  { name, baseUrl }: Pick<ImageInstance, "name" | "baseUrl">,
  url: string,
  alsoOwn?: RegExp,
): string {
  const address = URL.parse(url);
  const base = new URL(baseUrl);
  // Without encryption the key goes only where somebody chose to send it so.
  const isPrivate = address?.protocol === "https:" || address?.origin === base.origin;
  const isOwn = address?.hostname === base.hostname || alsoOwn?.test(address?.hostname ?? "");
  if (isPrivate && isOwn) return url;
  throw new Error(`${name} pointed at an address Velmora won't send the key to.`);
}
