const VERSION_SEGMENT = /\/v\d+[a-z\d]*(?:\/|$)/i;

/** Joins a path like "/v1/models" to an address that may already name the API's version. */
export function apiUrl(baseUrl: string, path: string): string {
  const base = withoutTrailingSlashes(baseUrl);
  const basePath = URL.parse(base)?.pathname ?? base;
  return base + (VERSION_SEGMENT.test(basePath) ? path.replace(/^\/v\d+(?=\/)/, "") : path);
}

/** For what a server offers beside its versioned API. */
export function rootUrl(baseUrl: string, path: string): string {
  return withoutTrailingSlashes(baseUrl).replace(/\/v1$/, "") + path;
}

export function withoutTrailingSlashes(address: string): string {
  return address.replace(/\/+$/, "");
}
