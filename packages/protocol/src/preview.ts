/** A result of the Preview tool begins with these two around the address or path that it opened. */
export const PREVIEW_OPENED = "Opened ";
export const PREVIEW_IN_PANE = " in the browser pane beside the conversation";

export type PreviewTarget =
  { readonly kind: "url"; readonly url: string } | { readonly kind: "file"; readonly path: string };

/** The web address to open for what the Preview tool was asked to show; null when it is a file. */
export function pageAddress(page: string): string | null {
  const text = page.trim();
  if (/^https?:\/\//i.test(text)) return normalized(text);
  return localAddress.test(text) ? normalized(`http://${text}`) : null;
}

/** What a finished Preview call opened, read back from its input and result. */
export function previewTarget(input: unknown, resultText: string): PreviewTarget | null {
  const page = typeof input === "object" && input !== null && "page" in input ? input.page : null;
  const url = typeof page === "string" ? pageAddress(page) : null;
  if (url !== null) return { kind: "url", url };

  if (!resultText.startsWith(PREVIEW_OPENED)) return null;
  const end = resultText.indexOf(PREVIEW_IN_PANE);
  if (end <= PREVIEW_OPENED.length) return null;
  return { kind: "file", path: resultText.slice(PREVIEW_OPENED.length, end) };
}

/** Hosts that are clearly this computer, so that people can leave out the scheme. */
const localAddress =
  /^(?:localhost|127(?:\.\d+){3}|\[::1\]|0\.0\.0\.0|(?:[\w-]+\.)+(?:localhost|test))(?::\d+)?(?:\/|$)/i;

const normalized = (address: string) => (URL.canParse(address) ? new URL(address).href : null);
