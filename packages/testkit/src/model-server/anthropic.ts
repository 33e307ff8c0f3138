/*
 * Serves the Messages API for scripted models: a model list, a token estimate, and a wire format
 * for the message route. In that format `read` boils a request down to what a script can ask
 * about, and `writer` turns script steps into strings of server-sent events. The writer keeps the
 * block index between calls, so its methods must be called in the order of the stream, with `end`
 * last. One `SignedThinking` is shared by the request check and the writers, which ties the
 * thinking in replies to later requests.
 */
import { randomUUID } from "node:crypto";
import { anthropicRefusal, countRefusal, SignedThinking } from "./anthropic-check.ts";
import type { Exchange } from "./exchange.ts";
import { asObjects, asText, type JsonObject } from "./json.ts";
import type { Asked } from "./model-request.ts";
import { refuse } from "./play.ts";
import type { CallStep, ReplyUsage, ThinkingStep } from "./script.ts";
import {
  inPieces,
  type ReplyWriter,
  type ScriptedModel,
  type Service,
  type ServiceError,
  type WireFormat,
} from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** Anthropic's Messages API. */
export function anthropic({ models }: ServiceOptions): Service {
  return {
    errorBody,
    // An `x-api-key` with text wins over `authorization`; with neither header the key is
    // undefined.
    keyOf: ({ headers }) =>
      asText(headers["x-api-key"]) || headers.authorization?.replace("Bearer ", ""),
    routes: {
      "GET /v1/models": (exchange) => listModels(exchange, models),
      "POST /v1/messages": messages(models),
      "POST /v1/messages/count_tokens": countTokens,
    },
  };
}

function errorBody({ type, message }: ServiceError): unknown {
  return { type: "error", error: { type, message }, request_id: `req_${randomUUID()}` };
}

function listModels(exchange: Exchange, models: ScriptedModel[]): void {
  // With 25 models and no `limit`, 20 are listed and `has_more` is true. A limit that is no number
  // becomes NaN, which `slice` takes as 0, so the list is empty.
  const limit = Number(exchange.log.query.get("limit") ?? 20);
  // `entry` is spread last, so a scripted model can override any member above it. A context or
  // output of 0 or undefined leaves its member out.
  const data = models.slice(0, limit).map((model) => ({
    type: "model",
    id: model.id,
    display_name: model.name ?? model.id,
    created_at: "2026-01-02T03:04:05Z",
    ...(model.context && { max_input_tokens: model.context }),
    ...(model.output && { max_tokens: model.output }),
    ...model.entry,
  }));
  exchange.json({ data, has_more: data.length < models.length });
}

function countTokens(exchange: Exchange): void {
  // The estimate is a quarter of the raw request text, JSON syntax included, rounded up: 10
  // characters count as 3 tokens.
  const refusal = countRefusal(exchange.body, exchange.headers);
  if (refusal) {
    exchange.log.complaint = refusal.message;
    refuse(exchange, refusal, errorBody);
  } else exchange.json({ input_tokens: Math.ceil(exchange.log.text.length / 4) });
}

function messages(models: ScriptedModel[]): WireFormat {
  // Created once per route, not per reply: a signature given out in one reply must still be known
  // when the next request is checked.
  const signatures = new SignedThinking();
  return {
    contentType: "text/event-stream",
    // Gets the same `signatures` that `reply` passes to its writer.
    refusal: (body, headers) => anthropicRefusal(body, headers, models, signatures),
    read,
    reply: (body, usage) => writer(body, usage, signatures),
    errors: {
      error: { type: "api_error", message: "Internal server error" },
      busy: { status: 529, type: "overloaded_error", message: "Overloaded" },
      quota: {
        status: 400,
        type: "invalid_request_error",
        message: "Your credit balance is too low to access the Anthropic API.",
      },
      "bad-key": { message: "invalid x-api-key" },
      "no-model": { message: "model: not found" },
      "too-long": { message: "prompt is too long: 210000 tokens > 200000 maximum" },
      "bad-image": { message: "Could not process image" },
    },
  };
}

/**
 * `last` is the text of the final message whatever its role, so it can be a tool's result.
 * `images` looks through the whole conversation, not just that message.
 */
function read(body: JsonObject): Asked {
  const all = asObjects(body.messages);
  const system = typeof body.system === "string" ? body.system : textOf(body.system);
  return {
    model: asText(body.model),
    system,
    last: textOf(all.at(-1)?.content),
    tools: asObjects(body.tools).map((tool) => asText(tool.name)),
    images: all.some(({ content }) => holdsImage(content)),
  };
}

/**
 * A tool result holds content of its own, hence the recursion. A text block "a" followed by a tool
 * result "b" gives "a\nb".
 */
function textOf(content: unknown): string {
  if (typeof content === "string") return content;
  return asObjects(content)
    .map((block) => (block.type === "tool_result" ? textOf(block.content) : asText(block.text)))
    .join("\n");
}

/**
 * Recurses like `textOf`, so an image that a tool returned counts as well.
 */
function holdsImage(content: unknown): boolean {
  return asObjects(content).some(
    (block) =>
      block.type === "image" || (block.type === "tool_result" && holdsImage(block.content)),
  );
}

/**
 * Reasons without an entry here go out unchanged, through the `??` in `end`.
 */
const REASONS: Record<string, string> = {
  end: "end_turn",
  calls: "tool_use",
  length: "max_tokens",
  stop: "stop_sequence",
};

/** Every step becomes a content block of its own. */
function writer(
  body: JsonObject,
  usage: ReplyUsage | undefined,
  signatures: SignedThinking,
): ReplyWriter {
  // The type stands both in the event line and in the data; the blank line at the end closes the
  // event.
  const event = (type: string, fields: JsonObject = {}) =>
    `event: ${type}\ndata: ${JSON.stringify({ type, ...fields })}\n\n`;
  // -1 means that nothing has been sent yet. `opening` raises it first, so the first block has
  // index 0 and is the one preceded by `message_start`.
  let index = -1;
  const opening = () => {
    index += 1;
    return index === 0
      ? [event("message_start", { message: startOf(body, usage) }), event("ping")]
      : [];
  };
  // `opening()` must stay the first element: array elements are evaluated in order, and the events
  // after it read the index that it has just raised.
  const block = (start: JsonObject, deltas: JsonObject[]) => [
    ...opening(),
    event("content_block_start", { index, content_block: start }),
    ...deltas.map((delta) => event("content_block_delta", { index, delta })),
    event("content_block_stop", { index }),
  ];
  return {
    text: ({ text, pieces }) =>
      block(
        { type: "text", text: "" },
        inPieces(text, pieces).map((piece) => ({ type: "text_delta", text: piece })),
      ),
    // Redacted thinking travels whole in the start event, without deltas or a signature. Plain
    // thinking starts empty and is filled by its deltas.
    thinking: (step) =>
      step.redacted
        ? block({ type: "redacted_thinking", data: step.thinking }, [])
        : block(
            { type: "thinking", thinking: "", signature: "" },
            thinkingDeltas(step, (signature) => signatures.sign(signature, body)),
          ),
    call: (step) => block(toolUse(step), inputDeltas(step)),
    // A reply without any block still needs its `message_start`, so `end` opens the message when
    // the index is below 0.
    end: (reason) => [
      ...(index < 0 ? opening() : []),
      event("message_delta", {
        delta: { stop_reason: REASONS[reason] ?? reason, stop_sequence: null },
        ...(usage && { usage: usageOf(usage) }),
      }),
      event("message_stop"),
    ],
    error: ({ type, message }) => [event("error", { error: { type, message } })],
    raw: (data) => `data: ${data}\n\n`,
  };
}

/**
 * The start reports one output token; the full count follows in the `message_delta` that `end`
 * sends.
 */
function startOf({ model }: JsonObject, usage: ReplyUsage | undefined): JsonObject {
  return {
    id: `msg_${randomUUID()}`,
    type: "message",
    role: "assistant",
    model,
    content: [],
    stop_reason: null,
    stop_sequence: null,
    ...(usage && { usage: { ...usageOf(usage), output_tokens: 1 } }),
  };
}

function thinkingDeltas(
  { thinking, pieces, signature }: ThinkingStep,
  sign: (signature: string) => void,
): JsonObject[] {
  // Without a scripted signature one is derived from the first 60 characters, so equal beginnings
  // give equal signatures. An empty scripted signature is kept, since `??` replaces only null and
  // undefined.
  const signed = signature ?? Buffer.from(thinking.slice(0, 60)).toString("base64");
  sign(signed);
  return [
    ...inPieces(thinking, pieces).map((piece) => ({ type: "thinking_delta", thinking: piece })),
    { type: "signature_delta", signature: signed },
  ];
}

/**
 * An id of null leaves the member out, undefined gets a made one, and a string is used as it is.
 * `input` starts empty because the arguments follow as deltas.
 */
function toolUse({ call: name, id }: CallStep): JsonObject {
  const made = `toolu_${randomUUID().replaceAll("-", "").slice(0, 24)}`;
  return { type: "tool_use", ...(id !== null && { id: id ?? made }), name, input: {} };
}

/**
 * String arguments go out verbatim, so a script can send malformed JSON. The leading empty piece
 * gives even a call without arguments one delta.
 */
function inputDeltas({ args, pieces }: CallStep): JsonObject[] {
  const text = typeof args === "string" ? args : args ? JSON.stringify(args) : "";
  return ["", ...inPieces(text, pieces)].map((piece) => ({
    type: "input_json_delta",
    partial_json: piece,
  }));
}

/**
 * `input` is the whole prompt, whereas `input_tokens` excludes the cache: 100 with 60 cached and
 * 10 written gives 30.
 */
function usageOf({ input, output, cached, written }: ReplyUsage): JsonObject {
  return {
    input_tokens: input - cached - written,
    cache_read_input_tokens: cached,
    cache_creation_input_tokens: written,
    output_tokens: output,
  };
}
