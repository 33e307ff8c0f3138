/*
 * Runs the scripted tools over HTTP on the local machine, with an authorization server at the same
 * origin. Each Node request is turned into a web `Request`, passes the sign-in checks if they are
 * on, and goes to one of three ways of speaking the protocol. The web `Response` is then copied
 * back, except for an event stream, which writes to the Node response itself. Tests steer it
 * through its mutable fields, which are read anew as requests come in.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import {
  bearerAuthChallengeResponse,
  createMcpHandler,
  type McpHttpHandler,
  OAuthError,
  OAuthErrorCode,
  oauthMetadataResponse,
  parseJSONRPCMessage,
  WebStandardStreamableHTTPServerTransport,
} from "@modelcontextprotocol/server";
import { AuthorizationServer } from "./authorization-server.ts";
import { addOlderTools, scriptedTools } from "./scripted-tools.ts";
import { SseTransport } from "./sse-transport.ts";

/**
 * Deliberately not the usual place, so that a client has to read it from the refusal.
 */
const METADATA_PATH = "/about/sign-in";

export interface ToolServerOptions {
  /**
   * `new` understands every revision of the protocol over HTTP, `sessions` those before 2026, and
   * `sse` only the oldest way.
   */
  readonly speaks?: "new" | "sessions" | "sse";
  /** Whether people have to sign in to it. */
  readonly signIn?: boolean;
  /**
   * When left out, the system picks a free port; a fixed one lets a server come back at an earlier
   * address.
   */
  readonly port?: number;
}

/** The scripted tools at an address of this computer. */
export class ToolServer {
  readonly url: string;
  readonly authorization: AuthorizationServer;
  /** Answers every request with this status instead, while it is set. */
  status: number | null = null;
  /** The requests for the tools, the newest last. */
  readonly asked: { readonly method: string; readonly headers: Headers }[] = [];
  /** What a sign-in has to allow. */
  scopes: readonly string[] = ["tools"];
  /** More tools that it has; `toolsChanged` tells of them. */
  readonly more: string[] = [];
  readonly #options: ToolServerOptions;
  readonly #server: Server;
  /**
   * Used only when `speaks` is `new` or left out, though it is created in any case.
   */
  readonly #handler: McpHttpHandler;
  /**
   * Filled once a session is initialized; entries stay for the life of the server.
   */
  readonly #sessions = new Map<string, WebStandardStreamableHTTPServerTransport>();
  /**
   * Keyed by the session in the address that the stream announces as its endpoint.
   */
  readonly #streams = new Map<string, SseTransport>();

  /**
   * The constructor needs the port, which is known only once the server listens; hence the wait
   * here.
   */
  static async start(options: ToolServerOptions = {}): Promise<ToolServer> {
    const server = createServer().listen(options.port ?? 0, "127.0.0.1");
    await once(server, "listening");
    return new ToolServer(options, server);
  }

  private constructor(options: ToolServerOptions, server: Server) {
    const { port } = server.address() as AddressInfo;
    const origin = `http://127.0.0.1:${port}`;
    this.url = `${origin}/mcp`;
    this.authorization = new AuthorizationServer(origin, this.url);
    this.#options = options;
    this.#server = server;
    // The function reads `more` whenever the handler needs a server, so names added later are
    // included.
    this.#handler = createMcpHandler(() => scriptedTools(this.more), { logger: {} });
    server.on("request", (request, response) => {
      this.#serve(request, response).catch(() => response.destroy());
    });
  }

  get port(): number {
    return Number(new URL(this.url).port);
  }

  toolsChanged(): void {
    // Reaches clients of the handler only; the servers made for `sessions` and `sse` aren't
    // connected to it.
    this.#handler.notify.toolsChanged();
  }

  async close(): Promise<void> {
    // Not awaited, because it finishes only when the open connections have ended. The handler
    // closes next, and whatever is still open, such as a long event stream, is cut last.
    this.#server.close();
    await this.#handler.close();
    this.#server.closeAllConnections();
  }

  async #serve(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const gone = new AbortController();
    // Carries the client's departure into the request's signal, so that work on the answer can
    // stop.
    outgoing.on("close", () => gone.abort());
    const { method = "GET" } = incoming;
    // A `Request` with the method GET may not have a body, not even an empty one.
    const body = method === "GET" ? undefined : new Uint8Array(await buffer(incoming));
    const headers = new Headers(
      Object.entries(incoming.headers).map(([name, value]) => [name, String(value)]),
    );
    const url = new URL(incoming.url ?? "", this.url);
    const request = new Request(url, { method, headers, body, signal: gone.signal });

    const response = await this.#answer(request, outgoing);
    // Null means that an `SseTransport` owns the response and has already written its head.
    if (!response) return;
    outgoing.writeHead(response.status, Object.fromEntries(response.headers));
    if (response.body) await pipeline(Readable.fromWeb(response.body), outgoing);
    else outgoing.end();
  }

  async #answer(request: Request, outgoing: ServerResponse): Promise<Response | null> {
    const { pathname } = new URL(request.url);
    const { authorization } = this;
    if (this.#options.signIn) {
      // Comes before the token check, since a client has to read this in order to get a token.
      const metadata = oauthMetadataResponse(this.#atUsualAddress(request), {
        oauthMetadata: authorization.description,
        resourceServerUrl: new URL(this.url),
      });
      if (metadata) return metadata;
    }
    // Everything beside the tools, such as registration and tokens, belongs to the authorization
    // server, which answers 404 to what it doesn't know.
    if (pathname !== "/mcp") return authorization.answer(request);

    const { method, headers } = request;
    // Recorded before any check, so refused requests count too.
    this.asked.push({ method, headers });
    // Only requests to the tools get this far, so signing in still works while a status is set.
    if (this.status !== null) return new Response(null, { status: this.status });
    const token = headers.get("authorization")?.replace("Bearer ", "") ?? "";
    if (this.#options.signIn && !authorization.accepts(token)) {
      return this.#refuse(OAuthErrorCode.InvalidToken, "Sign in first.");
    }
    // The token is known here but may allow too little: one for "tools" fails when `scopes` is
    // "tools" and "admin". The different code tells the client to ask for more instead of starting
    // over.
    if (this.#options.signIn && !authorization.allows(token, this.scopes)) {
      return this.#refuse(OAuthErrorCode.InsufficientScope, "That isn't allowed.");
    }
    switch (this.#options.speaks) {
      case "sse":
        return this.#sse(request, outgoing);
      case "sessions":
        return this.#session(request);
      default:
        return this.#handler.fetch(request);
    }
  }

  #refuse(code: OAuthErrorCode, message: string): Response {
    // Names the scopes needed and the address of the metadata, which is all a client has to go on.
    return bearerAuthChallengeResponse(new OAuthError(code, message), {
      requiredScopes: [...this.scopes],
      resourceMetadataUrl: new URL(METADATA_PATH, this.url).href,
    });
  }

  /** Only who was refused learns where it describes itself. */
  #atUsualAddress(request: Request): Request {
    const url = new URL(request.url);
    const usual = "/.well-known/oauth-protected-resource";
    if (url.pathname.startsWith(usual)) url.pathname = "/nothing";
    // Has to follow the line before it; the other way round, this new path would be turned into
    // "/nothing" as well.
    if (url.pathname === METADATA_PATH) url.pathname = `${usual}/mcp`;
    // A copy without the body, so that the original can still be read by whoever answers it.
    return new Request(url, { method: request.method, headers: request.headers });
  }

  async #session(request: Request): Promise<Response> {
    const id = request.headers.get("mcp-session-id");
    const known = this.#sessions.get(id ?? "");
    if (known) return known.handleRequest(request);
    // An id that isn't known gets 404, which tells the client to begin a new session; only a
    // request without an id may start one.
    if (id) return new Response(null, { status: 404 });
    const transport = new WebStandardStreamableHTTPServerTransport({
      sessionIdGenerator: () => crypto.randomUUID(),
      // The id exists only once the client has initialized, so a transport is stored from here and
      // not when it is made. By then `transport` has its value.
      onsessioninitialized: (session) => void this.#sessions.set(session, transport),
    });
    // Takes the names in `more` as they are now; sessions that exist keep the tools they began
    // with.
    const tools = scriptedTools(this.more);
    addOlderTools(tools);
    await tools.connect(transport);
    return transport.handleRequest(request);
  }

  async #sse(request: Request, outgoing: ServerResponse): Promise<Response | null> {
    const id = new URL(request.url).searchParams.get("session");
    if (request.method === "GET") {
      const session = crypto.randomUUID();
      const transport = new SseTransport(outgoing, `/mcp?session=${session}`);
      // Stored before connecting, because connecting sends the endpoint and the client may post to
      // it at once.
      this.#streams.set(session, transport);
      await scriptedTools(this.more).connect(transport);
      return null;
    }
    const transport = this.#streams.get(id ?? "");
    // A client that tries the newer way first posts without a session; the refusal lets it turn to
    // the stream.
    if (!transport) return new Response(null, { status: 405 });
    transport.onmessage?.(parseJSONRPCMessage(await request.json()));
    // Only confirms receipt; the tool's reply travels over the stream that the GET opened.
    return new Response(null, { status: 202 });
  }
}
