import { computeScopeUnion, extractWWWAuthenticateParams } from "@modelcontextprotocol/client";

/** What a server says of the sign-in that it wants. */
export interface SignInChallenge {
  /** Where it tells who signs people in, if not at the usual address. */
  readonly resourceMetadataUrl?: URL | undefined;
  /** What a sign-in has to allow. */
  readonly scope?: string | undefined;
}

const PATIENCE_MS = 10_000;
const HARMLESS = JSON.stringify({ jsonrpc: "2.0", id: 1, method: "ping" });

/**
 * Asks the server without a sign-in, which it then refuses with what it wants.
 * @param missing what an earlier sign-in turned out not to allow
 */
export async function askForChallenge(
  url: string,
  send: typeof fetch,
  missing: SignInChallenge = {},
): Promise<SignInChallenge> {
  const headers = {
    "content-type": "application/json",
    accept: "application/json, text/event-stream",
  };
  const signal = AbortSignal.timeout(PATIENCE_MS);
  // A server that is away fails the sign-in itself, which tells it better.
  const answer = await send(url, { method: "POST", headers, body: HARMLESS, signal }).catch(
    () => undefined,
  );
  void answer?.body?.cancel().catch(() => {});
  const told = answer?.status === 401 ? extractWWWAuthenticateParams(answer) : {};
  return {
    resourceMetadataUrl: told.resourceMetadataUrl ?? missing.resourceMetadataUrl,
    scope: computeScopeUnion(told.scope, missing.scope),
  };
}
