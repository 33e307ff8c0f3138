/*
 * Talks JSON-RPC over HTTP to the lent tool server on behalf of the model. After the handshake,
 * listing the tools records their names, and a call is accepted only under a recorded name, so a
 * list must come before a call. Names carry the server's prefix towards the model and lose it on
 * the way back.
 */
import { asObject, asObjects, asText, type JsonObject, parseJson } from "../model-server/json.ts";
import { type CliOptions, fail } from "./options.ts";

/** The tools that the app lends over MCP. The model sees each as `mcp__<server>__<tool>`. */
export class LentTools {
  readonly #lent: NonNullable<CliOptions["lent"]>;
  #names: readonly unknown[] = [];
  #id = 0;

  constructor(lent: NonNullable<CliOptions["lent"]>) {
    this.#lent = lent;
  }

  async connect(): Promise<void> {
    // Whoever starts the program must set both variables to exactly these values. An unset one is
    // refused too, before anything is sent to the tool server.
    const { CLAUDE_CODE_MCP_TOOL_IDLE_TIMEOUT: idle, ENABLE_TOOL_SEARCH: search } = process.env;
    if (idle !== "0") fail("a call that waits for a person would break after 5 minutes");
    if (search !== "false") fail("the model would have to search for the lent tools first");
    const clientInfo = { name: "claude-code", version: "2.0.0" };
    await this.#ask("initialize", { protocolVersion: "2025-06-18", capabilities: {}, clientInfo });
    // Sent without an id because it is a notification, so no answer is looked for.
    await this.#send({ method: "notifications/initialized" });
  }

  prefixed(tool: string): string {
    return this.#prefix + tool;
  }

  /** As the model's service takes them. */
  async list(): Promise<JsonObject[]> {
    const { tools } = await this.#ask("tools/list", {});
    const listed = asObjects(tools).map(({ name, description, inputSchema }) => ({
      name: this.prefixed(asText(name)),
      description,
      input_schema: inputSchema,
    }));
    this.#names = listed.map(({ name }) => name);
    return listed;
  }

  /** The result as a block for the model. */
  async call({ id, name, input }: JsonObject): Promise<JsonObject> {
    // Compares the prefixed name, so a bare `Read` is unknown here. Before the first list, every
    // name is.
    if (!this.#names.includes(name)) return noSuchTool({ id, name });
    const block = { type: "tool_result", tool_use_id: id };
    // A refusal is an ordinary tool result: the model reads it and the turn goes on.
    if (!this.#lent.allowed)
      return {
        ...block,
        is_error: true,
        content: "Claude requested permissions, but nobody is here",
      };
    // The server gets `Read` for `mcp__app__Read`, and the id of the model's call travels along in
    // `_meta`.
    const result = await this.#ask("tools/call", {
      name: asText(name).replace(this.#prefix, ""),
      arguments: input,
      _meta: { "claudecode/toolUseId": id },
    });
    // Images are reshaped into the model's form; an item of any other type is passed on as text.
    const content = asObjects(result.content).map((item) =>
      item.type === "image"
        ? {
            type: "image",
            source: { type: "base64", media_type: item.mimeType, data: item.data },
          }
        : { type: "text", text: item.text },
    );
    return { ...block, content, ...(result.isError === true && { is_error: true }) };
  }

  get #prefix(): string {
    return `mcp__${this.#lent.name}__`;
  }

  async #ask(method: string, params: JsonObject): Promise<JsonObject> {
    const response = await this.#send({ id: ++this.#id, method, params });
    const text = await response.text();
    // The body may be plain JSON or an event stream. Of a stream, which has to end before it is
    // read, the first `data:` line counts.
    const data = response.headers.get("content-type")?.startsWith("text/event-stream")
      ? (/^data: (.*)$/m.exec(text)?.[1] ?? "")
      : text;
    const answer = asObject(parseJson(data));
    // Compared with the latest id, so requests must not overlap: a second one would raise the
    // counter and the first answer would no longer match.
    if (answer.id !== this.#id) throw new Error(`No answer to ${method}: ${response.status}`);
    if (answer.error) throw new Error(asText(asObject(answer.error).message));
    return asObject(answer.result);
  }

  #send(message: JsonObject): Promise<Response> {
    return fetch(this.#lent.url, {
      method: "POST",
      headers: {
        "content-type": "application/json",
        accept: "application/json, text/event-stream",
      },
      body: JSON.stringify({ jsonrpc: "2.0", ...message }),
    });
  }
}

/** What the program itself tells the model, without asking anybody. */
export function noSuchTool({ id, name }: JsonObject): JsonObject {
  const content = `<tool_use_error>Error: No such tool available: ${name}</tool_use_error>`;
  return { type: "tool_result", tool_use_id: id, is_error: true, content };
}
