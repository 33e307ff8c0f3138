/*
 * Checks, reads and answers requests in the Responses format. A body passes the schema, then the
 * pairing rules among its items, then the limits of the named model; read reduces it to the few
 * facts a script may match on. For the reply, writer holds a running event number and item
 * position, and turns each step into a complete output item framed as server-sent events. The
 * helpers below it only build the item's events as pairs of type and fields, and writer adds the
 * numbers and ids.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { asObject, asObjects, asText, type JsonObject } from "./json.ts";
import type { Asked } from "./model-request.ts";
import { ArgumentsText, NotEmpty, schemaRefusal, ToolName } from "./request-check.ts";
import type { CallStep, ReplyUsage, TextStep, ThinkingStep } from "./script.ts";
import {
  inPieces,
  invalid,
  newCallId,
  type ReplyWriter,
  type ServiceError,
  type WireFormat,
} from "./service.ts";

/** OpenAI's Responses, kept by nobody: all that was said before comes with each request. */
export const responses: WireFormat = {
  contentType: "text/event-stream",
  // The schema must come first, because the later checks count on well-formed items. The first
  // refusal found is the one returned.
  refusal: (body) => schemaRefusal(Body, body) ?? itemsRefusal(body) ?? modelRefusal(body),
  read,
  reply: writer,
  errors: {
    busy: { status: 503, type: "server_error", message: "The server is overloaded" },
    "no-model": { type: "invalid_request_error", message: "The requested model does not exist." },
    "too-long": {
      type: "context_length_exceeded",
      message: "Your input exceeds the context window of this model. Please adjust your input.",
    },
    "bad-image": { message: "The image data you provided does not represent a valid image." },
  },
};

/**
 * Strict objects refuse any field not named, so a misspelled or foreign field in a request is an
 * error and not ignored.
 */
const Text = z.strictObject({ type: z.literal("input_text"), text: NotEmpty });
const Image = z.strictObject({
  type: z.literal("input_image"),
  image_url: z.string().regex(/^(data:image\/[a-z+]+;base64,.|https?:)/),
});
const File = z.strictObject({
  type: z.literal("input_file"),
  filename: z.string().min(1),
  file_data: z.string().regex(/^data:application\/pdf;base64,./),
});
const CallId = z.string().min(1).max(64);

/**
 * Messages share one type, so they are told apart by role in a union inside the union: users send
 * input_text, the assistant output_text. Reasoning alone is loose, since it comes back with
 * further fields such as its id.
 */
const Item = z.discriminatedUnion("type", [
  z.discriminatedUnion("role", [
    z.strictObject({
      type: z.literal("message"),
      role: z.enum(["user", "developer", "system"]),
      content: z.array(z.discriminatedUnion("type", [Text, Image, File])).min(1),
    }),
    z.strictObject({
      type: z.literal("message"),
      role: z.literal("assistant"),
      phase: z.enum(["commentary", "final_answer"]).optional(),
      content: z.array(z.strictObject({ type: z.literal("output_text"), text: NotEmpty })).min(1),
    }),
  ]),
  z.strictObject({
    type: z.literal("function_call"),
    call_id: CallId,
    name: ToolName,
    arguments: ArgumentsText,
  }),
  z.strictObject({
    type: z.literal("function_call_output"),
    call_id: CallId,
    output: z.union([
      z.string(),
      z.array(z.discriminatedUnion("type", [Text, Image, File])).min(1),
    ]),
  }),
  z.looseObject({
    type: z.literal("reasoning"),
    summary: z.array(z.unknown()),
    encrypted_content: z.string("Items are not persisted when `store` is set to false").min(1),
  }),
]);

/**
 * An unknown field is refused here, max_tokens for one. The lower limit is inclusive:
 * max_output_tokens of 16 passes and 15 doesn't.
 */
const Body = z.strictObject({
  model: z.string().min(1),
  input: z.array(Item).min(1),
  stream: z.literal(true, "only streamed replies are scripted"),
  store: z.literal(false, "only replies that aren't stored are scripted"),
  instructions: z.string().optional(),
  max_output_tokens: z.int().min(16).optional(),
  temperature: z.number().min(0).max(2).optional(),
  top_p: z.number().min(0).max(1).optional(),
  tools: z
    .array(
      z.strictObject({
        type: z.literal("function"),
        name: ToolName,
        description: z.string().optional(),
        parameters: z.looseObject({
          type: z.literal("object"),
          properties: z.record(z.string(), z.unknown(), "object schema missing properties"),
        }),
        strict: z.literal(false),
      }),
    )
    .optional(),
  tool_choice: z
    .union([
      z.enum(["none", "auto", "required"]),
      z.strictObject({ type: z.literal("function"), name: ToolName }),
    ])
    .optional(),
  parallel_tool_calls: z.boolean().optional(),
  reasoning: z
    .strictObject({
      effort: z.enum(["none", "minimal", "low", "medium", "high", "xhigh", "max"]),
      summary: z.enum(["auto", "concise", "detailed"]),
    })
    .partial()
    .optional(),
  include: z.array(z.literal("reasoning.encrypted_content")).optional(),
  prompt_cache_key: z.string().max(64).optional(),
});

/** Calls and their outputs belong together, and a piece of reasoning to what came out of it. */
function itemsRefusal(body: JsonObject): ServiceError | undefined {
  // Holds the calls that still wait for an output. An output takes its call out again, so it must
  // come after the call, and a second output for the same id is refused.
  const open = new Set<string>();
  const items = asObjects(body.input);
  for (const [place, item] of items.entries()) {
    const callId = asText(item.call_id);
    if (item.type === "function_call") open.add(callId);
    else if (item.type === "function_call_output" && !open.delete(callId))
      return invalid(`No tool call found for function call output with call_id ${callId}.`);
    else if (item.type === "reasoning" && !comesFromModel(items[place + 1]))
      return invalid(
        `Item '${item.id}' of type 'reasoning' was provided without its required following item.`,
      );
  }
  // Takes the earliest call left, as a set keeps the order of insertion. For a call c1 without
  // output this is c1; when all are answered it is undefined.
  const [missing] = open;
  return missing === undefined
    ? undefined
    : invalid(`No tool output found for function call ${missing}.`);
}

/**
 * Reasoning may be followed by more reasoning, but not by a user's message, a call's output or the
 * end of the input.
 */
function comesFromModel(item: JsonObject | undefined): boolean {
  return item?.role === "assistant" || item?.type === "function_call" || item?.type === "reasoning";
}

function modelRefusal(body: JsonObject): ServiceError | undefined {
  const model = asText(body.model);
  const refused = (what: string) =>
    invalid(`Unsupported parameter: '${what}' is not supported with this model.`);
  if (/^(o\d|gpt-5)/.test(model) && body.temperature !== undefined) return refused("temperature");
  // The lookahead lets gpt-5.6 to gpt-5.9 take max, while gpt-5 and gpt-5.5 are refused it.
  if (asObject(body.reasoning).effort === "max" && /^(o\d|gpt-5(?!\.[6-9]))/.test(model))
    return invalid("Unsupported value: 'max' is not supported with this model.");
  // What follows concerns only names with gpt-3 or gpt-4, which get no reasoning settings at all:
  // an empty reasoning object or include list is refused as well.
  if (!/^gpt-[34]/.test(model)) return undefined;
  if (body.reasoning) return refused("reasoning.effort");
  return body.include ? invalid("Encrypted content is not supported with this model.") : undefined;
}

/**
 * The last text comes from whatever item ends the input, so after a tool call it is the tool's
 * output. Images count wherever they stand, in outputs too.
 */
function read(body: JsonObject): Asked {
  const items = asObjects(body.input);
  return {
    model: asText(body.model),
    system: asText(body.instructions),
    last: textOf(items.at(-1) ?? {}),
    tools: asObjects(body.tools).map((tool) => asText(tool.name)),
    images: items.some(({ content, output }) =>
      asObjects(content ?? output).some((entry) => entry.type === "input_image"),
    ),
  };
}

/**
 * An output may be plain text or a list of parts; the text parts of a list are joined by line
 * breaks.
 */
function textOf({ content, output }: JsonObject): string {
  if (typeof output === "string") return output;
  return asObjects(content ?? output)
    .map((entry) => asText(entry.text))
    .join("\n");
}

/** Every step becomes an output item of its own. */
function writer(body: JsonObject, usage: ReplyUsage | undefined): ReplyWriter {
  const response = { id: `resp_${randomUUID()}`, object: "response", model: body.model };
  // Numbers the events and also tells whether the reply has begun, so an event must be built in
  // the order in which it is sent.
  let count = 0;
  // Raised before use, so the first item gets index 0.
  let place = -1;
  const event = (type: string, fields: JsonObject) =>
    `event: ${type}\ndata: ${JSON.stringify({ type, sequence_number: count++, ...fields })}\n\n`;
  // Gives the opening event once, for whichever item or ending comes first. A reply without steps
  // still has created, number 0, before completed, number 1.
  const start = () =>
    count === 0
      ? [event("response.created", { response: { ...response, status: "in_progress" } })]
      : [];
  const item = (
    events: (at: { output_index: number; item_id: string }) => [string, JsonObject][],
  ) => {
    place += 1;
    const at = { output_index: place, item_id: `item_${randomUUID()}` };
    // The opening event stands first in the list because it must take its number before the item's
    // events take theirs.
    return [...start(), ...events(at).map(([type, fields]) => event(type, { ...at, ...fields }))];
  };
  const end = (status: string, fields: JsonObject) => [
    ...start(),
    event(`response.${status}`, { response: { ...response, status, ...fields } }),
  ];
  return {
    text: (step) => item((at) => messageEvents(at.item_id, step)),
    // The schema allows only the encrypted content in include, so its presence is enough to ask
    // for it.
    thinking: (step) => item((at) => reasoningEvents(at.item_id, step, Boolean(body.include))),
    call: (step) => item((at) => callEvents(at.item_id, step)),
    end: (reason) => {
      const counted = usage && { usage: usageOf(usage) };
      // Only length and refusal are found here. Other reasons, such as end or calls, give
      // undefined and so a completed reply.
      const cut = INCOMPLETE[reason];
      return cut
        ? end("incomplete", { ...counted, incomplete_details: { reason: cut } })
        : end("completed", { ...counted });
    },
    error: ({ type, message }) => end("failed", { error: { code: type, message } }),
    // Raw data takes no number and doesn't open the reply, so created still comes before the next
    // proper event.
    raw: (data) => `data: ${data}\n\n`,
  };
}

const INCOMPLETE: Record<string, string> = {
  length: "max_output_tokens",
  refusal: "content_filter",
};

function messageEvents(
  id: string,
  { text, pieces, refusal, phase }: TextStep,
): [string, JsonObject][] {
  // The kind names both the delta event and the finished part, which keeps the two in step. A
  // refusal holds its text in a field called refusal, without annotations.
  const kind = refusal ? "refusal" : "output_text";
  const message = { id, type: "message", role: "assistant", ...(phase && { phase }) };
  const part = refusal ? { type: kind, refusal: text } : { type: kind, text, annotations: [] };
  return [
    ["response.output_item.added", { item: { ...message, status: "in_progress", content: [] } }],
    ...inPieces(text, pieces).map((delta): [string, JsonObject] => [
      `response.${kind}.delta`,
      { content_index: 0, delta },
    ]),
    ["response.output_item.done", { item: { ...message, status: "completed", content: [part] } }],
  ];
}

/**
 * Paragraphs are the parts of the summary.
 * @param whole the request asks for the reasoning itself, encrypted
 */
function reasoningEvents(id: string, step: ThinkingStep, whole: boolean): [string, JsonObject][] {
  // "One\n\nTwo" gives two parts with summary_index 0 and 1. Redacted thinking gives none, so its
  // summary stays empty and only the encrypted content can carry it.
  const parts = step.redacted ? [] : step.thinking.split("\n\n");
  // Without a signature the encrypted content is the thinking in base64, so there is always
  // something to send back. The added event shows this item with an empty summary, the done event
  // shows it whole.
  const item = {
    id,
    type: "reasoning",
    summary: parts.map((text) => ({ type: "summary_text", text })),
    ...(whole && {
      encrypted_content: step.signature ?? Buffer.from(step.thinking).toString("base64"),
    }),
  };
  return [
    ["response.output_item.added", { item: { ...item, summary: [] } }],
    ...parts.flatMap((text, summary_index): [string, JsonObject][] => [
      ["response.reasoning_summary_part.added", { summary_index }],
      ...inPieces(text, step.pieces).map((delta): [string, JsonObject] => [
        "response.reasoning_summary_text.delta",
        { summary_index, delta },
      ]),
    ]),
    ["response.output_item.done", { item }],
  ];
}

function callEvents(id: string, step: CallStep): [string, JsonObject][] {
  // Null leaves the call_id out altogether, whereas an id that isn't set gets a new one.
  const callId = step.id === null ? {} : { call_id: step.id ?? newCallId() };
  const item = { id, type: "function_call", ...callId, name: step.call };
  // Text goes out unchanged, so a script can send arguments that aren't valid JSON; an object is
  // serialized first.
  const text = typeof step.args === "string" ? step.args : step.args && JSON.stringify(step.args);
  // Without arguments the field is missing from both done events, although the added event still
  // has it as empty text.
  const whole = text === undefined ? {} : { arguments: text };
  return [
    ["response.output_item.added", { item: { ...item, arguments: "" } }],
    ...inPieces(text ?? "", step.pieces).map((delta): [string, JsonObject] => [
      "response.function_call_arguments.delta",
      { delta },
    ]),
    ["response.function_call_arguments.done", whole],
    ["response.output_item.done", { item: { ...item, ...whole } }],
  ];
}

/**
 * Cached and reasoning tokens are shares of input and output and aren't added again: 50 in and 7
 * out make 57, whatever the details say.
 */
function usageOf({ input, output, cached, written, reasoning }: ReplyUsage): JsonObject {
  return {
    input_tokens: input,
    input_tokens_details: { cached_tokens: cached, cache_write_tokens: written },
    output_tokens: output,
    output_tokens_details: { reasoning_tokens: reasoning },
    total_tokens: input + output,
  };
}
