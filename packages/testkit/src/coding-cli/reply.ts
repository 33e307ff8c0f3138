/*
 * Rebuilds whole message blocks from a streamed reply. Events are cut out of the byte stream, tool
 * names are replaced, and each event is added to the newest block and passed on; the collected
 * pieces are put together once the stream has ended. A failure, whether by status or within the
 * stream, becomes one error type with a kind.
 */
import { asObject, asText, isObject, type JsonObject, parseJson } from "../model-server/json.ts";

export class ReplyFailed extends Error {
  readonly kind: string;

  constructor(kind: string, message: string) {
    super(message);
    this.kind = kind;
  }
}

export interface ReplyListener {
  /** The name under which the model knows a tool of a script. */
  nameOf(tool: string): string;
  onEvent(event: JsonObject): void;
  /**
   * Gets a line that the script wants printed as it stands.
   */
  onLine(line: JsonObject): void;
}

/** Reads a streamed reply of the Messages API, passes its events on and returns its whole blocks. */
export async function readReply(
  response: Response,
  listener: ReplyListener,
): Promise<JsonObject[]> {
  if (!response.ok) throw failureOf(response.status, asObject(await response.json()));
  const blocks: Block[] = [];
  for await (const event of eventsOf(response)) {
    // `cliLine` and `cliExit` steer the program itself, so they are caught first and reach neither
    // the blocks nor `onEvent`.
    if (isObject(event.cliLine)) listener.onLine(event.cliLine);
    else if (event.cliExit !== undefined) exit(event);
    else if (event.type === "error") throw failureOf(undefined, event);
    else {
      const named = withName(event, listener);
      addTo(blocks, named);
      listener.onEvent(named);
    }
  }
  return blocks.map(wholeBlock);
}

/** A block as it began, with the texts that came after. */
interface Block {
  start: JsonObject;
  /**
   * Joined text by the name of the delta's field, such as `text` or `partial_json`.
   */
  pieces: Record<string, string>;
}

async function* eventsOf(response: Response): AsyncGenerator<JsonObject> {
  let rest = "";
  const decoder = new TextDecoder();
  for await (const chunk of response.body ?? []) {
    // A chunk can end inside a line or even inside a character. The decoder holds back the
    // unfinished character and `rest` the unfinished line, so an event counts only once its line
    // break has come.
    const lines = (rest + decoder.decode(chunk, { stream: true })).split("\n");
    rest = lines.pop() ?? "";
    for (const line of lines) {
      const data = line.startsWith("data: ") && parseJson(line.slice(6));
      if (isObject(data)) yield data;
    }
  }
}

function withName(event: JsonObject, { nameOf }: ReplyListener): JsonObject {
  const block = asObject(event.content_block);
  if (block.type !== "tool_use") return event;
  return { ...event, content_block: { ...block, name: nameOf(asText(block.name)) } };
}

/**
 * Deltas go to the block begun last, so blocks must follow one another without overlapping.
 */
function addTo(blocks: Block[], { type, content_block, delta }: JsonObject): void {
  if (type === "content_block_start") blocks.push({ start: asObject(content_block), pieces: {} });
  const pieces = blocks.at(-1)?.pieces;
  if (type !== "content_block_delta" || !pieces) return;
  for (const field of ["text", "thinking", "signature", "partial_json"]) {
    const piece = asObject(delta)[field];
    if (typeof piece === "string") pieces[field] = (pieces[field] ?? "") + piece;
  }
}

function wholeBlock({ start, pieces }: Block): JsonObject {
  // A tool's input comes as fragments of JSON, such as `{"pa` and `th":"a"}`, which can be parsed
  // only when joined.
  const { partial_json: input, ...texts } = pieces;
  if (start.type !== "tool_use") return { ...start, ...texts };
  return { ...start, input: asObject(parseJson(input ?? "")) };
}

/**
 * The order of the checks decides: a 400 that speaks of the credit balance is a `billing_error`,
 * not an `invalid_request`. An error within the stream has no status, so only its type and text
 * count, and `server_error` is what remains.
 */
function failureOf(status: number | undefined, body: JsonObject): ReplyFailed {
  const { type, message } = asObject(body.error);
  const text = asText(message);
  if (status === 401 || type === "authentication_error")
    return new ReplyFailed("authentication_failed", `${text} · Please run /login`);
  if (/credit balance/i.test(text)) return new ReplyFailed("billing_error", text);
  if (status === 429 || type === "rate_limit_error") return new ReplyFailed("rate_limit", text);
  if (/prompt is too long/i.test(text))
    return new ReplyFailed("invalid_request", "Prompt is too long");
  const kind = status === 400 ? "invalid_request" : "server_error";
  return new ReplyFailed(kind, `API Error: ${status ?? ""} ${text}`);
}

function exit({ cliExit, error }: JsonObject): never {
  if (error) console.error(error);
  process.exit(Number(cliExit));
}
