import { randomBytes } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { readRequest } from "../http/read-request.ts";
import { isRecord, parseJson, rec, str } from "../loose-values.ts";
import { messageOf } from "../message-of.ts";
import type { ToolDefinition } from "../providers/model-adapter.ts";

/** The name under which the program knows the lent tools' server. */
export const MCP_SERVER = "velmora";
/** In front of each lent tool's name, as the program and its model see it. */
export const toolPrefix = `mcp__${MCP_SERVER}__`;

const KEEP_ALIVE_MS = 15_000;
const LONGEST_BODY = 64 * 1024 * 1024;

/** The tools that are lent to one run of the program. */
export interface LentTools {
  /** As they are now. */
  readonly tools: () => readonly ToolDefinition[];
  /** Waits for what came of a call; the signal aborts once nobody listens any more. */
  readonly result: (toolUseId: string, name: string, signal: AbortSignal) => Promise<McpToolResult>;
}

export interface McpToolResult {
  readonly content: readonly McpContent[];
  readonly isError?: boolean;
}

export type McpContent =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "image"; readonly data: string; readonly mimeType: string };

export interface BridgeRegistration {
  readonly url: string;
  readonly close: () => void;
}

/**
 * Lends our tools to the program as an MCP server on this computer. It never runs one: a call stays
 * open until the conversation has its result, which can take as long as a person takes to agree.
 */
export class ToolBridge {
  readonly #runs = new Map<string, LentTools>();
  #server: Server | undefined;
  #starting: Promise<number> | undefined;

  async open(lent: LentTools): Promise<BridgeRegistration> {
    this.#starting ??= this.#listen();
    const port = await this.#starting;
    // Nobody can guess it, and nothing else keeps other programs of this computer out.
    const token = randomBytes(24).toString("base64url");
    this.#runs.set(token, lent);
    return {
      url: `http://127.0.0.1:${port}/mcp/${token}`,
      close: () => {
        this.#runs.delete(token);
      },
    };
  }

  close(): void {
    this.#runs.clear();
    this.#server?.close();
    this.#server?.closeAllConnections();
    this.#server = undefined;
    this.#starting = undefined;
  }

  #listen(): Promise<number> {
    const server = createServer((request, response) => {
      this.#handle(request, response).catch(() => response.destroy());
    });
    server.requestTimeout = 0;
    server.timeout = 0;
    server.keepAliveTimeout = 0;
    this.#server = server;
    return new Promise((resolve, reject) => {
      server.on("error", reject);
      server.listen(0, "127.0.0.1", () => resolve((server.address() as AddressInfo).port));
    });
  }

  async #handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const token = /^\/mcp\/([\w-]+)$/.exec(request.url ?? "")?.[1];
    const lent = this.#runs.get(token ?? "");
    if (!lent) return refuse(response, 404);
    if (request.method !== "POST") return refuse(response, 405, { allow: "POST" });
    const body = await readRequest(request, LONGEST_BODY);
    if (body === undefined) return refuse(response, 413, { connection: "close" });
    const message = parseJson(body);
    if (message === undefined) return refuse(response, 400);
    if (!isRecord(message) || message.id === undefined) return refuse(response, 202);

    const { id } = message;
    const params = rec(message.params);
    const method = str(message.method) ?? "";
    switch (method) {
      case "initialize":
        return answer(response, id, {
          protocolVersion: str(params.protocolVersion) ?? "2025-06-18",
          capabilities: { tools: {} },
          serverInfo: { name: MCP_SERVER, version: "1" },
        });
      case "ping":
        return answer(response, id, {});
      case "tools/list":
        return answer(response, id, {
          tools: lent.tools().map(({ name, description, inputSchema }) => ({
            name,
            description,
            inputSchema,
          })),
        });
      case "tools/call": {
        const toolUseId = str(rec(params._meta)["claudecode/toolUseId"]);
        if (toolUseId !== undefined) {
          return answerCall(response, id, lent, toolUseId, str(params.name) ?? "");
        }
        const refusal = "This server answers only calls that carry their tool use id.";
        return answerError(response, id, -32602, refusal);
      }
      default:
        return answerError(response, id, -32601, `Unknown method ${method}`);
    }
  }
}

/** Keeps the connection from looking dead while the call waits for its result. */
async function answerCall(
  response: ServerResponse,
  id: unknown,
  lent: LentTools,
  toolUseId: string,
  name: string,
): Promise<void> {
  const gone = new AbortController();
  response.once("close", () => gone.abort());
  response.writeHead(200, {
    "content-type": "text/event-stream",
    "cache-control": "no-cache",
    connection: "keep-alive",
  });
  const keepAlive = () => response.write(": waiting\n\n");
  keepAlive();
  const timer = setInterval(keepAlive, KEEP_ALIVE_MS);
  const finish = (result: McpToolResult) => {
    const message = JSON.stringify({ jsonrpc: "2.0", id, result });
    response.end(`event: message\ndata: ${message}\n\n`);
  };
  try {
    finish(await lent.result(toolUseId, name, gone.signal));
  } catch (error) {
    const text = messageOf(error);
    if (!gone.signal.aborted) finish({ content: [{ type: "text", text }], isError: true });
  } finally {
    clearInterval(timer);
  }
}

function refuse(response: ServerResponse, status: number, headers = {}): void {
  response.writeHead(status, headers).end();
}

function answer(response: ServerResponse, id: unknown, result: object): void {
  answerJson(response, { jsonrpc: "2.0", id, result });
}

function answerError(response: ServerResponse, id: unknown, code: number, message: string): void {
  answerJson(response, { jsonrpc: "2.0", id, error: { code, message } });
}

function answerJson(response: ServerResponse, message: object): void {
  response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify(message));
}
