import { randomBytes } from "node:crypto";
import {
  AuthorizationServerMismatchError,
  auth,
  IssuerMismatchError,
  type OAuthClientProvider,
  type OAuthDiscoveryState,
  type StoredOAuthClientInformation,
  type StoredOAuthTokens,
} from "@modelcontextprotocol/client";
import { askForChallenge, type SignInChallenge } from "./sign-in-challenge.ts";
import { clientMetadata, expiry, type SignInCredentials } from "./sign-in-credentials.ts";

/** Here alone a sign-in page may do without encryption. */
const LOOPBACK: readonly string[] = ["localhost", "127.0.0.1", "[::1]"];

export interface PendingSignInDeps {
  /** The connector's address. */
  readonly url: string;
  readonly redirectUrl: string;
  /** Where an authorization server that registers no clients can read who asks. */
  readonly metadataUrl?: string | undefined;
  /** What the sign-in that there is doesn't allow. */
  readonly missing?: SignInChallenge | undefined;
  readonly fetch: typeof fetch;
  readonly now: () => number;
}

/** One sign-in of a person, from the page that they open to the tokens. */
export class PendingSignIn implements OAuthClientProvider {
  /** What the browser brings back to show that it was sent by this sign-in. */
  readonly id = randomBytes(32).toString("base64url");
  readonly sdkLogger = {};
  readonly #deps: PendingSignInDeps;
  #page: URL | undefined;
  #challenge: SignInChallenge = {};
  #verifier = "";
  #discovery: OAuthDiscoveryState | undefined;
  #client: StoredOAuthClientInformation | undefined;
  #tokens: StoredOAuthTokens | undefined;

  constructor(deps: PendingSignInDeps) {
    this.#deps = deps;
  }

  /** Answers the page on which the person signs in. */
  async start(): Promise<string> {
    const { url, fetch, missing } = this.#deps;
    this.#challenge = await askForChallenge(url, fetch, missing);
    await auth(this, { ...this.#challenge, serverUrl: url, fetchFn: fetch });
    const page = this.#page;
    if (!page) throw new Error("The server didn’t ask to sign in.");
    const isHere = page.protocol === "http:" && LOOPBACK.includes(page.hostname);
    if (page.protocol !== "https:" && !isHere) {
      throw new Error(`The sign-in page must use https, but it is ${page.origin}.`);
    }
    return page.href;
  }

  /** Takes what the browser came back with. */
  async finish(params: URLSearchParams): Promise<SignInCredentials> {
    const { url, redirectUrl, fetch, now } = this.#deps;
    const authorizationCode = params.get("code");
    if (!authorizationCode) throw new Error("The sign-in was refused or didn’t finish.");
    const iss = params.get("iss") ?? undefined;
    try {
      await auth(this, { serverUrl: url, authorizationCode, iss, fetchFn: fetch });
    } catch (error) {
      if (!isOtherIssuer(error)) throw error;
      throw new Error(
        "The sign-in came back from another authorization server than the one it started at.",
      );
    }
    const [client, tokens] = [this.#client, this.#tokens];
    if (!client || !tokens) throw new Error("The sign-in was refused or didn’t finish.");
    const resourceMetadataUrl = this.#challenge.resourceMetadataUrl?.href;
    const expiresAt = expiry(tokens, now());
    return { redirectUrl, resourceMetadataUrl, client, tokens, expiresAt };
  }

  // What follows is called by `auth`.

  get redirectUrl() {
    return this.#deps.redirectUrl;
  }
  get clientMetadata() {
    return clientMetadata(this.#deps.redirectUrl);
  }
  get clientMetadataUrl(): string | undefined {
    const registers = this.#discovery?.authorizationServerMetadata?.registration_endpoint;
    return registers ? undefined : this.#deps.metadataUrl;
  }
  state() {
    return this.id;
  }
  clientInformation() {
    return this.#client;
  }
  saveClientInformation(client: StoredOAuthClientInformation) {
    this.#client = client;
  }
  tokens() {
    return this.#tokens;
  }
  saveTokens(tokens: StoredOAuthTokens) {
    this.#tokens = tokens;
  }
  redirectToAuthorization(page: URL) {
    this.#page = page;
  }
  saveCodeVerifier(verifier: string) {
    this.#verifier = verifier;
  }
  codeVerifier() {
    return this.#verifier;
  }
  saveDiscoveryState(state: OAuthDiscoveryState) {
    this.#discovery = state;
  }
  discoveryState() {
    return this.#discovery;
  }
}

const isOtherIssuer = (error: unknown) =>
  error instanceof IssuerMismatchError || error instanceof AuthorizationServerMismatchError;
