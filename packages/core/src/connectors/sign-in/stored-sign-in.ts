import {
  auth,
  type OAuthClientInformationContext,
  type OAuthClientProvider,
  type StoredOAuthTokens,
} from "@modelcontextprotocol/client";
import {
  clientMetadata,
  expiry,
  type SignInCredentials,
  type SignInSecrets,
  saveCredentials,
} from "./sign-in-credentials.ts";

export interface StoredSignInDeps {
  readonly secrets: SignInSecrets;
  /** Under which the credentials are kept. */
  readonly secretId: string;
  readonly connector: string;
  /** The connector's address. */
  readonly url: string;
  readonly fetch: typeof fetch;
  readonly now: () => number;
}

/** Gives one connection the tokens of an earlier sign-in, and keeps them fresh. */
export class StoredSignIn implements OAuthClientProvider {
  readonly sdkLogger = {};
  readonly #deps: StoredSignInDeps;
  #credentials: SignInCredentials;
  #signedOut = false;
  #closed = false;
  #refreshing: Promise<unknown> | undefined;

  constructor(deps: StoredSignInDeps, credentials: SignInCredentials) {
    this.#deps = deps;
    this.#credentials = credentials;
  }

  /** Whether only a new sign-in helps. */
  get signedOut(): boolean {
    return this.#signedOut;
  }

  /** What must not be shown. */
  get values(): string[] {
    const { tokens, client } = this.#credentials;
    return [tokens.access_token, tokens.refresh_token, client.client_secret].flatMap(
      (value) => value || [],
    );
  }

  /** Its connection is over: what a newer sign-in stored is left alone from now on. */
  close(): void {
    this.#closed = true;
  }

  forget(): void {
    if (this.#closed) return;
    this.#signedOut = true;
    this.#deps.secrets.delete(this.#deps.secretId);
  }

  // What follows is called by the connection and by `auth`.

  get redirectUrl() {
    return this.#credentials.redirectUrl;
  }
  get clientMetadata() {
    return clientMetadata(this.redirectUrl);
  }
  clientInformation() {
    return this.#signedOut ? undefined : this.#credentials.client;
  }

  /** @param context is there when `auth` asks, which refreshes them by itself */
  async tokens(context?: OAuthClientInformationContext): Promise<StoredOAuthTokens | undefined> {
    const { expiresAt } = this.#credentials;
    const isOver = expiresAt !== undefined && expiresAt <= this.#deps.now();
    if (!context && !this.#signedOut && isOver) await this.#refresh();
    return this.#signedOut ? undefined : this.#credentials.tokens;
  }

  async saveTokens(tokens: StoredOAuthTokens): Promise<void> {
    if (this.#signedOut || this.#closed) return;
    const { secrets, secretId, connector, now } = this.#deps;
    const expiresAt = expiry(tokens, now());
    this.#credentials = { ...this.#credentials, tokens, expiresAt };
    await saveCredentials(secrets, secretId, connector, this.#credentials);
  }

  /** Nobody is here to sign in. While there is a refresh token, the next connection tries again. */
  redirectToAuthorization() {
    if (!this.#credentials.tokens.refresh_token) this.forget();
  }
  saveCodeVerifier() {}
  codeVerifier(): string {
    throw new Error("Only an admin’s sign-in starts an authorization.");
  }
  invalidateCredentials(scope: "all" | "client" | "tokens" | "verifier" | "discovery") {
    if (scope !== "verifier" && scope !== "discovery") this.forget();
  }

  #refresh(): Promise<unknown> {
    const { url, fetch } = this.#deps;
    const resourceMetadataUrl = URL.parse(this.#credentials.resourceMetadataUrl ?? "") ?? undefined;
    const options = { serverUrl: url, fetchFn: fetch, resourceMetadataUrl };
    this.#refreshing ??= auth(this, options).finally(() => {
      this.#refreshing = undefined;
    });
    return this.#refreshing;
  }
}
