/** Addresses of this computer itself tell nothing about anybody. */
export const isLoopbackHost = (host: string): boolean =>
  /^(?:127(?:\.\d{1,3}){3}|0\.0\.0\.0|::1?|localhost)$/i.test(host);

/**
 * Endings that make a dotted word count as a host, so "config.json" stays readable while "db.lan"
 * is replaced.
 */
const HOST_SUFFIXES = new Set(
  (
    "com net org io dev ai co me de uk eu us ca fr nl ch se no fi dk pl cz es it pt ru jp cn kr in br au " +
    "nz local lan home internal intranet corp localdomain arpa xyz info biz cloud tech online site tv cc ts"
  ).split(" "),
);

const url = /[A-Za-z][A-Za-z\d+.-]*:\/\/(?:\[[\da-fA-F:.]+\])?[^\s"'<>)\]}]*/g;

export function redactUrl(address: string): string {
  const [, scheme = ""] = /^([^:]*):/.exec(address.toLowerCase()) ?? [];
  // Addresses with the app's own schemes stay whole.
  if (scheme === "app" || scheme.startsWith("velmora")) return address;
  const [, bracketed, plain = ""] =
    /:\/\/(?:[^/?#\s]*@)?(?:\[([^\]]*)\]?|([^/:?#\s]*))/.exec(address) ?? [];
  // Brackets hold an IPv6 host, whose colons would otherwise read as the start of a port.
  const host = bracketed ?? plain;
  return `${scheme}://${isLoopbackHost(host) ? host : "server"}`;
}

const networkError =
  /\b(ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH)(\s+)(?:\w+\s+)?(\[[^\]\s]*\]|[^\s:,"'()]+)/g;
const ipv4 = /\b(\d{1,3}(?:\.\d{1,3}){3})(?::\d{1,5})?\b/g;
const ipv6 = /(?<![\w:])(\[?)((?:[\da-f]{0,4}:){2,7}[\da-f]{0,4})\]?(?::\d{1,5})?(?![\w:])/gi;
const hostName =
  /(?<![\w.@/-])(?:[A-Za-z\d](?:[A-Za-z\d-]{0,61}[A-Za-z\d])?\.)+([A-Za-z]{2,24})(?::\d{1,5})?(?![\w(-]|\.\w)/g;

/** Takes out which computers a text names, whether by an address or a name. */
export function redactHosts(text: string): string {
  // Whole URLs go first, while their scheme and host still stand together; bare names come last.
  // An IPv6 match needs a letter or "::", so a clock time such as 12:30:45 stays.
  return text
    .replace(url, redactUrl)
    .replace(networkError, (all, code: string, space: string, host: string) =>
      isLoopbackHost(host.replace(/[[\]]/g, "")) ? all : `${code}${space}<host>`,
    )
    .replace(ipv4, (all, address: string) => (isLoopbackHost(address) ? all : "<address>"))
    .replace(ipv6, (all, _, address: string) =>
      /[a-f]|::/i.test(address) && !isLoopbackHost(address) ? "<address>" : all,
    )
    .replace(hostName, (all, suffix: string) =>
      HOST_SUFFIXES.has(suffix.toLowerCase()) ? "<host>" : all,
    );
}
