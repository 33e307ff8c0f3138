import type { OAuthClientMetadata } from "@modelcontextprotocol/client";
import { APP } from "@velmora/protocol/app";
import { z } from "zod";
import { parseJson } from "../../loose-values.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";

/** What is kept of a sign-in, as the authorization server gave it. */
export const SignInCredentials = z.object({
  /** Where the client is registered to be sent back to. */
  redirectUrl: z.string(),
  /** Where the tool server tells who signs people in, if not at the usual address. */
  resourceMetadataUrl: z.string().optional(),
  client: z.looseObject({ client_id: z.string(), client_secret: z.string().optional() }),
  tokens: z.looseObject({
    access_token: z.string(),
    token_type: z.string(),
    refresh_token: z.string().optional(),
    expires_in: z.number().optional(),
  }),
  /** When the access token ends, in milliseconds; absent when the server didn't say. */
  expiresAt: z.number().optional(),
});
export type SignInCredentials = z.infer<typeof SignInCredentials>;

/** The part of the secret store in which sign-ins are kept. */
export interface SignInSecrets {
  get(id: string): Promise<string | undefined>;
  set(secret: Parameters<SecretStore["set"]>[0]): Promise<unknown>;
  delete(id: string): void;
}

export async function loadCredentials(
  secrets: SignInSecrets,
  id: string,
): Promise<SignInCredentials | undefined> {
  const text = await secrets.get(id);
  return text === undefined ? undefined : SignInCredentials.safeParse(parseJson(text)).data;
}

export async function saveCredentials(
  secrets: SignInSecrets,
  id: string,
  connector: string,
  credentials: SignInCredentials,
): Promise<void> {
  const value = JSON.stringify(credentials);
  await secrets.set({ id, label: `Sign-in for ${connector}`, kind: "mcp_oauth", value });
}

export function expiry(
  { expires_in: seconds }: Pick<SignInCredentials["tokens"], "expires_in">,
  now: number,
): number | undefined {
  return seconds === undefined ? undefined : now + seconds * 1000;
}

/** How Velmora introduces itself to an authorization server. */
export function clientMetadata(redirectUrl: string): OAuthClientMetadata {
  return {
    client_name: APP.name,
    redirect_uris: [redirectUrl],
    grant_types: ["authorization_code", "refresh_token"],
    response_types: ["code"],
    token_endpoint_auth_method: "none",
  };
}
