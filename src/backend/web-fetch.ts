/** A `fetch` for pages that only answer browsers. */
export function createWebFetch(browserFetch: typeof fetch, userAgent: string): typeof fetch {
  return (input, init) => {
    const request = new Request(input, { ...init, credentials: "omit" });
    request.headers.set("User-Agent", userAgent);
    return browserFetch(request);
  };
}

/** What the browser engine of the desktop app would say of itself on this system. */
export function browserUserAgent(platform: string, engineVersion = "130.0.0.0"): string {
  const system = SYSTEMS[platform] ?? "X11; Linux x86_64";
  return `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${engineVersion} Safari/537.36`;
}

const SYSTEMS: Readonly<Record<string, string>> = {
  darwin: "Macintosh; Intel Mac OS X 10_15_7",
  win32: "Windows NT 10.0; Win64; x64",
};
