/** The host of an address with its port, to be shown; the text itself when it is no address. */
export function urlHost(url: string | null | undefined): string | undefined {
  if (!url) return undefined;
  return URL.parse(url)?.host || url;
}
