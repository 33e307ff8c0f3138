import type { ServerResponse } from "node:http";
import type { JSONRPCMessage, Transport } from "@modelcontextprotocol/server";

/** The oldest way over HTTP: the server speaks on one long answer, the client in requests of their own. */
export class SseTransport implements Transport {
  onmessage?: (message: JSONRPCMessage) => void;
  onclose?: () => void;
  readonly #response: ServerResponse;
  readonly #endpoint: string;

  constructor(response: ServerResponse, endpoint: string) {
    this.#response = response;
    this.#endpoint = endpoint;
  }

  async start(): Promise<void> {
    this.#response.writeHead(200, { "content-type": "text/event-stream" });
    this.#response.write(`event: endpoint\ndata: ${this.#endpoint}\n\n`);
    this.#response.on("close", () => this.onclose?.());
  }

  async send(message: JSONRPCMessage): Promise<void> {
    this.#response.write(`event: message\ndata: ${JSON.stringify(message)}\n\n`);
  }

  async close(): Promise<void> {
    this.#response.end();
  }
}
