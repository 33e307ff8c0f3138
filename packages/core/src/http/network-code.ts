/** What went wrong on the way to a server, in words that follow "Can't reach <host>: ". */
const NETWORK_FAILURES: Readonly<Record<string, string>> = {
  ECONNREFUSED: "nothing answers there (connection refused)",
  ENOTFOUND: "that name doesn't resolve",
  EAI_AGAIN: "that name doesn't resolve right now",
  EHOSTUNREACH: "that host is unreachable",
  ENETUNREACH: "that network is unreachable",
  EHOSTDOWN: "that host is down",
  ETIMEDOUT: "it took too long to answer",
  UND_ERR_CONNECT_TIMEOUT: "it took too long to answer",
  ECONNRESET: "the connection was reset",
  DEPTH_ZERO_SELF_SIGNED_CERT: "its certificate isn't trusted (self-signed)",
  SELF_SIGNED_CERT_IN_CHAIN: "its certificate isn't trusted (self-signed)",
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: "its certificate isn't trusted",
  CERT_HAS_EXPIRED: "its certificate has expired",
  ERR_TLS_CERT_ALTNAME_INVALID: "its certificate is for another name",
};

/** Deep enough for every library's wrapping, and an end for causes that go in a circle. */
const DEEPEST = 6;

/** The first known failure code in an error, the errors that it gathers, or its causes. */
export function networkCode(error: unknown, depth = 0): string | undefined {
  if (typeof error !== "object" || error === null || depth > DEEPEST) return undefined;
  if ("code" in error && typeof error.code === "string") {
    if (Object.hasOwn(NETWORK_FAILURES, error.code)) return error.code;
  }
  const gathered: unknown[] = "errors" in error && Array.isArray(error.errors) ? error.errors : [];
  for (const inner of gathered) {
    const code = networkCode(inner, depth + 1);
    if (code) return code;
  }
  return "cause" in error ? networkCode(error.cause, depth + 1) : undefined;
}

export function networkFailure(error: unknown): string | undefined {
  const code = networkCode(error);
  return code && NETWORK_FAILURES[code];
}
