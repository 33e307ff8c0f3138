import { randomUUID } from "node:crypto";
import { z } from "zod";
import { AuthorizationCodes } from "../model-server/authorization-codes.ts";

/** What a client without a secret of its own says about itself. */
const PublicClient = z.looseObject({
  redirect_uris: z.array(z.url()).min(1),
  token_endpoint_auth_method: z.literal("none"),
});

interface Grant {
  readonly clientId: string;
  readonly redirectUri: string;
  readonly resource: string;
  readonly scope: string;
}

/**
 * Signs people in to the tool server; each agrees at once. It refuses what a real one refuses: an
 * unknown client or address to come back to, a code that was used, a verifier of another request, a
 * refresh token that was exchanged already.
 */
export class AuthorizationServer {
  /** How long its tokens are good for; null when it doesn't tell. */
  tokenSeconds: number | null = 3600;
  agrees = true;
  /** Without it, clients have to bring the address of a document about themselves. */
  registersClients = true;
  /** What it calls itself when it sends the browser back. */
  returnedIssuer: string;
  /** Requests for tokens, by what was shown for them. */
  readonly asked: string[] = [];
  /** Where people sign in. */
  page: string;
  readonly issuer: string;
  readonly #resource: string;
  readonly #clients = new Map<string, z.infer<typeof PublicClient>>();
  readonly #codes = new AuthorizationCodes();
  readonly #grants = new Map<string, Grant>();
  readonly #refreshTokens = new Map<string, Grant>();
  /** By what they allow. */
  readonly #accessTokens = new Map<string, string>();

  constructor(issuer: string, resource: string) {
    this.issuer = issuer;
    this.returnedIssuer = issuer;
    this.page = `${issuer}/authorize`;
    this.#resource = resource;
  }

  get description() {
    return {
      issuer: this.issuer,
      authorization_endpoint: this.page,
      token_endpoint: `${this.issuer}/token`,
      response_types_supported: ["code"],
      code_challenge_methods_supported: ["S256"],
      token_endpoint_auth_methods_supported: ["none"],
      authorization_response_iss_parameter_supported: true,
      ...(this.registersClients
        ? { registration_endpoint: `${this.issuer}/register` }
        : { client_id_metadata_document_supported: true }),
    };
  }

  /** Opens its page in a browser, and answers where it sends the browser back to. */
  visit(page: string): URL {
    const { searchParams: query, origin } = new URL(page);
    const asked = (name: string) => query.get(name) ?? "";
    const [clientId, redirectUri, resource] = ["client_id", "redirect_uri", "resource"].map(asked);
    if (origin !== this.issuer || !clientId || !redirectUri || !resource) {
      throw new Error("That isn't a request of a client.");
    }
    const isOwnPage = !this.registersClients && clientId.startsWith("https://");
    if (!isOwnPage && !this.#clients.get(clientId)?.redirect_uris.includes(redirectUri)) {
      throw new Error("The client isn't registered with this address.");
    }
    if (asked("code_challenge_method") !== "S256" || resource !== this.#resource) {
      throw new Error("The request has to name its challenge and this tool server.");
    }
    const back = new URL(redirectUri);
    back.searchParams.set("state", asked("state"));
    back.searchParams.set("iss", this.returnedIssuer);
    if (!this.agrees) back.searchParams.set("error", "access_denied");
    else {
      const code = this.#codes.issue(asked("code_challenge"));
      this.#grants.set(code, { clientId, redirectUri, resource, scope: asked("scope") });
      back.searchParams.set("code", code);
    }
    return back;
  }

  accepts(accessToken: string): boolean {
    return this.#accessTokens.has(accessToken);
  }

  allows(accessToken: string, scopes: readonly string[]): boolean {
    const allowed = this.#accessTokens.get(accessToken)?.split(" ") ?? [];
    return scopes.every((scope) => allowed.includes(scope));
  }

  /** The tokens in use don't count any more; new ones can be had. */
  endAccess(): void {
    this.#accessTokens.clear();
  }

  /** Everybody has to sign in again. */
  endSignIns(): void {
    this.endAccess();
    this.#refreshTokens.clear();
  }

  async answer(request: Request): Promise<Response> {
    const { pathname } = new URL(request.url);
    if (request.method === "GET" && pathname === "/authorize") {
      return Response.redirect(this.visit(request.url));
    }
    if (request.method !== "POST") return new Response(null, { status: 404 });
    if (pathname === "/register" && this.registersClients) return this.#register(request);
    if (pathname === "/token") return this.#tokens(new URLSearchParams(await request.text()));
    return new Response(null, { status: 404 });
  }

  async #register(request: Request): Promise<Response> {
    const { data: client } = PublicClient.safeParse(await request.json());
    if (!client) return refusal("invalid_client_metadata");
    const id = randomUUID();
    this.#clients.set(id, client);
    return Response.json({ ...client, client_id: id }, { status: 201 });
  }

  #tokens(form: URLSearchParams): Response {
    const grantType = form.get("grant_type") ?? "";
    this.asked.push(grantType);
    const grant =
      grantType === "refresh_token"
        ? takeFrom(this.#refreshTokens, form.get("refresh_token"))
        : this.#redeem(form);
    const isSame =
      grant?.clientId === form.get("client_id") && grant?.resource === form.get("resource");
    if (!grant || !isSame) return refusal("invalid_grant");
    const [access, refresh] = [`access-${randomUUID()}`, `refresh-${randomUUID()}`];
    this.#accessTokens.set(access, grant.scope);
    this.#refreshTokens.set(refresh, grant);
    return Response.json({
      access_token: access,
      token_type: "Bearer",
      refresh_token: refresh,
      ...(this.tokenSeconds !== null && { expires_in: this.tokenSeconds }),
    });
  }

  #redeem(form: URLSearchParams): Grant | undefined {
    const code = form.get("code");
    const grant = takeFrom(this.#grants, code);
    const isProved = this.#codes.redeem(code, form.get("code_verifier"));
    return isProved && grant?.redirectUri === form.get("redirect_uri") ? grant : undefined;
  }
}

/** Everything counts once. */
function takeFrom(grants: Map<string, Grant>, key: string | null): Grant | undefined {
  const grant = grants.get(key ?? "");
  grants.delete(key ?? "");
  return grant;
}

const refusal = (error: string) => Response.json({ error }, { status: 400 });
