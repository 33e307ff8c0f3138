/** Pages of a session's own folder, under a grant that the desktop app gives. */
export const filesSchemePrefix = "velmora-files://";

/** The full address for what was typed into the address field; null when it is none. */
export function normalizeAddress(typed: string): string | null {
  const text = typed.trim();
  if (!text || /\s/.test(text)) return null;
  if (text.startsWith(filesSchemePrefix)) {
    return /^velmora-files:\/\/[\w-]+\//.test(text) && URL.canParse(text) ? text : null;
  }
  if (/^https?:\/\//i.test(text)) return parsed(text);
  if (/^[a-z\d+.-]+:\/\//i.test(text)) return null;
  if (/^:\d+/.test(text)) return parsed(`http://localhost${text}`);
  if (localAddress.test(text)) return parsed(`http://${text}`);
  return domain.test(text) ? parsed(`https://${text}`) : null;
}

const localAddress =
  /^(?:localhost|127(?:\.\d+){3}|\[::1\]|(?:[\w-]+\.)+(?:localhost|test))(?::\d+)?(?:\/|$)/i;
const domain = /^[\w-]+(?:\.[\w-]+)+(?::\d+)?(?:\/|$)/;

const parsed = (address: string) => (URL.canParse(address) ? new URL(address).href : null);
