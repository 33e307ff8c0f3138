import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { type CryptoKey, exportJWK, generateKeyPair, SignJWT } from "jose";
import { challengeOf } from "./model-server/authorization-codes.ts";

const MICROSOFT = "https://login.microsoftonline.com";

interface Claims {
  readonly [claim: string]: unknown;
}

export interface OpenidProviderOptions {
  /** What follows the address in the issuer's name. */
  readonly path?: string;
  readonly clientId: string;
  /** Makes it Microsoft's provider for several organisations, of which the person's is this one. */
  readonly tenant?: string;
  /** Absent for a public client. */
  readonly secret?: string;
  /** Absent when the provider doesn't say, as many don't. */
  readonly secretMethod?: "client_secret_basic" | "client_secret_post";
}

/** What the provider sends the browser back with, and what redeems it. */
interface Grant {
  readonly challenge: string;
  readonly redirectUri: string;
  readonly nonce: string | null;
}

/**
 * An identity provider with one person, who answers its page at once. It signs its tokens, and refuses
 * what a real one refuses: an unknown client, a wrong secret, a code or a verifier of another request.
 */
export class OpenidProvider {
  /** Who is signed in here; `sub` tells people apart. */
  person: Claims = { sub: "person-1" };
  /** Only the service for user information tells these. */
  profile: Claims = {};
  agrees = true;
  /** Claims that the tokens get wrong. */
  forged: Claims = {};
  /** How often a client has read the provider's description. */
  discoveries = 0;

  readonly issuer: string;
  readonly #address: string;
  readonly #options: OpenidProviderOptions;
  readonly #server: ReturnType<typeof createServer>;
  readonly #keys: { readonly privateKey: CryptoKey; readonly publicKey: CryptoKey };
  readonly #grants = new Map<string, Grant>();
  readonly #tokens = new Set<string>();

  static async start(options: OpenidProviderOptions): Promise<OpenidProvider> {
    const server = createServer().listen(0, "127.0.0.1");
    await once(server, "listening");
    return new OpenidProvider(options, server, await generateKeyPair("RS256"));
  }

  private constructor(
    options: OpenidProviderOptions,
    server: ReturnType<typeof createServer>,
    keys: { privateKey: CryptoKey; publicKey: CryptoKey },
  ) {
    const { port } = server.address() as AddressInfo;
    this.#address = `http://127.0.0.1:${port}`;
    const origin = options.tenant ? MICROSOFT : this.#address;
    this.issuer = `${origin}${options.path ?? ""}`;
    this.#options = options;
    this.#server = server;
    this.#keys = keys;
    server.on("request", async (request, response) => {
      const { authorization = "" } = request.headers;
      const body = new URLSearchParams(await text(request));
      const answer = await this.#answer(request.url ?? "", body, authorization);
      response.writeHead(answer ? 200 : 400, { "content-type": "application/json" });
      response.end(JSON.stringify(answer ?? { error: "invalid_request" }));
    });
  }

  /** Opens the provider's page in a browser, and answers where it sends the browser back to. */
  visit(authorizationUrl: string): URL {
    const { searchParams: query, origin } = new URL(authorizationUrl);
    const asked = (name: string) => query.get(name) ?? "";
    if (!this.issuer.startsWith(origin) || asked("client_id") !== this.#options.clientId) {
      throw new Error("The provider doesn't know this client.");
    }
    const isCodeFlow = asked("response_type") === "code" && asked("scope").includes("openid");
    if (!isCodeFlow || asked("code_challenge_method") !== "S256") {
      throw new Error("The provider only serves the code flow with PKCE.");
    }
    const back = new URL(asked("redirect_uri"));
    back.searchParams.set("state", asked("state"));
    if (!this.agrees) back.searchParams.set("error", "access_denied");
    else {
      const code = randomUUID();
      const [challenge, redirectUri] = [asked("code_challenge"), asked("redirect_uri")];
      this.#grants.set(code, { challenge, redirectUri, nonce: query.get("nonce") });
      back.searchParams.set("code", code);
    }
    return back;
  }

  /** Reaches it also under the name of another's host. */
  readonly fetch = (url: string, init: object): Promise<Response> => {
    const { pathname, search } = new URL(url);
    return fetch(this.#address + pathname + search, init);
  };

  /** The name in what it signs; its description holds a pattern where organisations have their own. */
  #issuerOf(tenant: string): string {
    return this.#options.tenant ? `${MICROSOFT}/${tenant}/v2.0` : this.issuer;
  }

  close(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #answer(path: string, body: URLSearchParams, authorization: string) {
    const base = this.issuer.replace(/\/$/, "");
    const { pathname } = new URL(base);
    switch (path.slice(pathname.length === 1 ? 0 : pathname.length)) {
      case "/.well-known/openid-configuration":
        this.discoveries += 1;
        return this.#description(base);
      case "/keys":
        return { keys: [{ ...(await exportJWK(this.#keys.publicKey)), alg: "RS256", use: "sig" }] };
      case "/token":
        return this.#isClient(body, authorization) ? this.#redeem(body) : null;
      case "/userinfo":
        return this.#tokens.has(authorization) ? { ...this.person, ...this.profile } : null;
      default:
        return null;
    }
  }

  #description(base: string) {
    const { secretMethod } = this.#options;
    return {
      issuer: this.#issuerOf("{tenantid}"),
      authorization_endpoint: `${base}/authorize`,
      token_endpoint: `${base}/token`,
      userinfo_endpoint: `${base}/userinfo`,
      jwks_uri: `${base}/keys`,
      response_types_supported: ["code"],
      ...(secretMethod ? { token_endpoint_auth_methods_supported: [secretMethod] } : {}),
    };
  }

  #isClient(body: URLSearchParams, authorization: string): boolean {
    const { clientId, secret, secretMethod } = this.#options;
    if (secret === undefined) return body.get("client_id") === clientId && !authorization;
    if (secretMethod === "client_secret_post") return body.get("client_secret") === secret;
    // Both halves are encoded as in a form.
    const credentials = Buffer.from(authorization.replace("Basic ", ""), "base64").toString();
    const [pair] = new URLSearchParams(credentials.replace(":", "="));
    return pair?.[0] === clientId && pair[1] === secret;
  }

  async #redeem(body: URLSearchParams) {
    const code = body.get("code") ?? "";
    const grant = this.#grants.get(code);
    this.#grants.delete(code);
    const isSame = grant?.redirectUri === body.get("redirect_uri");
    if (!grant || !isSame || grant.challenge !== challengeOf(body.get("code_verifier") ?? "")) {
      return null;
    }
    const accessToken = randomUUID();
    this.#tokens.add(`Bearer ${accessToken}`);
    const { tenant } = this.#options;
    const organisation = tenant ? { tid: tenant } : {};
    const claims = { nonce: grant.nonce, ...organisation, ...this.person, ...this.forged };
    const idToken = await new SignJWT(claims)
      .setProtectedHeader({ alg: "RS256" })
      .setIssuer(this.#issuerOf(tenant ?? ""))
      .setAudience(this.#options.clientId)
      .setIssuedAt()
      .setExpirationTime("5m")
      .sign(this.#keys.privateKey);
    return { access_token: accessToken, token_type: "Bearer", id_token: idToken, expires_in: 300 };
  }
}
