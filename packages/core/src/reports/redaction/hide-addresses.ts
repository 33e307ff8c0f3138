import { isIPv6 } from "node:net";
import { cutText } from "../../cut-text.ts";
import { addressLabel, hostLabel } from "./host-label.ts";
import { type PrivateWords, scrubSecrets } from "./scrub-secrets.ts";

/**
 * Takes where they lead out of the addresses in a text; this computer's own stay. Secrets have to be
 * out of it already: their marks may be part of an address.
 */
export function hideAddresses(text: string): string {
  return text
    .replace(/[a-z][a-z\d+.-]{0,30}:\/\/(?:<[a-z ]+>|[^\s"'<>)\]}])+/gi, addressLabel)
    .replace(/(?:<private>|[\w.+%-]{1,64})@[a-z\d-]+(?:\.[a-z\d-]+)+/gi, "<email>")
    .replace(/(\b(?:ENOTFOUND|EAI_AGAIN) )([^\s:,;]+)/g, hideUnknownHost)
    .replace(NETWORK_NAME, "<address>")
    .replace(/(?<![\w.])(?!127\.)\d{1,3}(?:\.\d{1,3}){3}(?::\d+)?(?![\w.]*\w)/g, "<address>")
    .replace(/(?<![\w:.])[\da-f]*:[\da-f:.]*:[\da-f:.]*/gi, hideIPv6);
}

/** A name that only a private network knows. */
const NETWORK_NAME =
  /\b[a-z\d-]{1,63}(?:\.[a-z\d-]{1,63}){0,5}\.(?:local|lan|home|internal|home\.arpa|ts\.net|corp|intranet)(?::\d+)?(?![\w.-]*\w)/gi;

function hideUnknownHost(_found: string, code: string, host: string): string {
  const address = `http://${host}`;
  return code + (URL.canParse(address) ? hostLabel(address) : "<address>");
}

function hideIPv6(found: string): string {
  return isIPv6(found) && !found.startsWith("::1") ? "<address>" : found;
}

/** What went wrong, as a report may tell it. */
export function scrubError(message: string, who: PrivateWords): string {
  return cutText(hideAddresses(scrubSecrets(message, who)), 400);
}
