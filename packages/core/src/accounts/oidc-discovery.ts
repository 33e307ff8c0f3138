import type { ClientAuth, Configuration, CustomFetch } from "openid-client";

/** Loaded when somebody first signs in through a provider: most backends have none. */
export const openIdLibrary = () => import("openid-client");

export interface OidcClient {
  readonly issuer: string;
  readonly clientId: string;
  /** Absent for a public client. */
  readonly secret: string | undefined;
}

const DISCOVERY_SUFFIX = /\/\.well-known\/openid-configuration\/?$/;

/**
 * Reads a provider's own description. The issuer may be entered as the address of that description,
 * and with or without the slash at its end, although the provider counts it as part of its name.
 */
export async function discover(client: OidcClient, fetch: CustomFetch): Promise<Configuration> {
  const entered = client.issuer.trim().replace(DISCOVERY_SUFFIX, "");
  const other = entered.endsWith("/") ? entered.slice(0, -1) : `${entered}/`;
  try {
    return await discoverAt(entered, client, fetch);
  } catch (error) {
    return await discoverAt(other, client, fetch).catch(() => {
      throw error;
    });
  }
}

async function discoverAt(
  issuer: string,
  { clientId, secret }: OidcClient,
  fetch: CustomFetch,
): Promise<Configuration> {
  const openId = await openIdLibrary();
  const url = new URL(issuer);
  // An admin chose this address; a provider in the same network often has no certificate.
  const execute = url.protocol === "http:" ? [openId.allowInsecureRequests] : [];
  const auth = secret ? secretAuth(openId, secret) : openId.None();
  return openId.discovery(url, clientId, {}, auth, { execute, [openId.customFetch]: fetch });
}

/** Sends the secret the way that the provider takes it. */
function secretAuth(
  { ClientSecretBasic, ClientSecretPost }: Awaited<ReturnType<typeof openIdLibrary>>,
  secret: string,
): ClientAuth {
  return (server, ...request) => {
    const methods = server.token_endpoint_auth_methods_supported ?? ["client_secret_basic"];
    const takesBasic = methods.includes("client_secret_basic");
    const authenticate = takesBasic ? ClientSecretBasic(secret) : ClientSecretPost(secret);
    authenticate(server, ...request);
  };
}

/** Why talking to a provider failed, for admins. */
export function failureReason(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return error.cause instanceof Error ? `${error.message} (${error.cause.message})` : error.message;
}
