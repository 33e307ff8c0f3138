/** Whether a URL lies at or below the address that the person lends. */
export function withinAddress(url: string, baseUrl: string): boolean {
  const [wanted, base] = [URL.parse(url), URL.parse(baseUrl)];
  if (!wanted || !base || wanted.origin !== base.origin) return false;
  if (wanted.username || wanted.password) return false;
  // The server behind the address may decode what this parser leaves as it is.
  const decoded = wanted.pathname.replace(/%2e/gi, ".").replace(/%2f|%5c/gi, "/");
  if (decoded.split("/").includes("..")) return false;
  const root = base.pathname.replace(/\/+$/, "");
  return wanted.pathname === root || wanted.pathname.startsWith(`${root}/`);
}

/** The same for a WebSocket, whose address is lent as that of the HTTP server. */
export function withinSocketAddress(url: string, baseUrl: string): boolean {
  const wanted = URL.parse(url);
  if (!wanted || !/^wss?:$/.test(wanted.protocol) || wanted.href.includes("#")) return false;
  if (/%(?:2e|2f|5c)/i.test(wanted.pathname)) return false;
  return withinAddress(wanted.href.replace(/^ws/, "http"), baseUrl);
}
