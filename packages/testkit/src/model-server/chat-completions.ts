/*
 * Checks Chat Completions requests and writes scripted replies as streamed chunks, with a variant
 * adjusting both for servers that deviate. A request passes the schema, then the pairing of tool
 * calls with results, then the limits on files and images. `read` condenses it, and `writer` turns
 * each script step into chunks that share one head. The writer counts the calls of its reply, so
 * each reply needs its own writer, and `end` must come last because it sends the closing `[DONE]`.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { asObject, asObjects, asText, type JsonObject } from "./json.ts";
import type { Asked } from "./model-request.ts";
import { ArgumentsText, NotEmpty, schemaRefusal, ToolName, ToolSchema } from "./request-check.ts";
import type { CallStep, ReplyUsage, ThinkingStep } from "./script.ts";
import {
  inPieces,
  invalid,
  newCallId,
  type ReplyWriter,
  type ServiceError,
  type WireFormat,
} from "./service.ts";

/** In what the many servers of this format differ. */
export interface ChatCompletionsVariant {
  /**
   * Replaces `Body` entirely; the checks of tool calls and files still run after it.
   */
  schema?: z.ZodType;
  /**
   * Concerns images sent inline as data URLs; a link to a WebP file is not recognised.
   */
  withoutWebp?: true;
  /** PDFs as they are. */
  takesFiles?: true;
  /** The events of one piece of reasoning; usually a `reasoning_content`. */
  thinking?: (step: ThinkingStep) => JsonObject[];
  /**
   * Maps a piece to the `content` of its delta, which need not stay a string. Refusal pieces
   * bypass it.
   */
  text?: (piece: string) => unknown;
  /**
   * Called only for a call whose script leaves the id undefined.
   */
  callId?: () => string;
  /** Further members of the last event. */
  closing?: (usage: ReplyUsage) => JsonObject;
  /** Sends the usage even when nobody asked for it. */
  alwaysUsage?: boolean;
  /**
   * Shapes only the error sent within a stream; `errorBody` is the default.
   */
  errorEvent?: (error: ServiceError) => unknown;
  errors?: WireFormat["errors"];
}

/** Chat Completions, streamed as Server-Sent Events. */
export function chatCompletions(variant: ChatCompletionsVariant = {}): WireFormat {
  return {
    contentType: "text/event-stream",
    isChatCompletions: true,
    // `??` stops at the first refusal, so a request with several mistakes reports the schema's
    // first.
    refusal: (body) =>
      schemaRefusal(variant.schema ?? Body, body) ??
      callsRefusal(body) ??
      fileRefusal(body, variant),
    read,
    reply: (body, usage) => writer(body, usage, variant),
    errors: variant.errors,
  };
}

/**
 * `ImageItem` and `PdfItem` let WebP images and files through for everyone, so what a single
 * variant can't take is refused here.
 */
function fileRefusal(
  { messages }: JsonObject,
  { withoutWebp, takesFiles }: ChatCompletionsVariant,
): ServiceError | undefined {
  const items = asObjects(messages).flatMap(({ content }) => asObjects(content));
  if (!takesFiles && items.some(({ type }) => type === "file"))
    return invalid("Invalid content type. image_url is only supported by certain models.");
  const isWebp = (item: JsonObject) =>
    asText(asObject(item.image_url).url).startsWith("data:image/webp");
  return withoutWebp && items.some(isWebp)
    ? invalid("Failed to load image or audio file")
    : undefined;
}

/**
 * `code` repeats the type only at status 429 and is null otherwise.
 */
export function errorBody({ status, type, message }: ServiceError): unknown {
  return { error: { message, type, param: null, code: status === 429 ? type : null } };
}

const TextItem = z.object({ type: z.literal("text"), text: NotEmpty });
/**
 * The dot after the comma demands at least one character of data, so `data:image/png;base64,`
 * alone is refused. Of a web address only the scheme is checked.
 */
const ImageItem = z.object({
  type: z.literal("image_url"),
  image_url: z.object({ url: z.string().regex(/^(data:image\/[a-z+]+;base64,.|https?:)/) }),
});
/**
 * An empty string is allowed here, but an empty array is not.
 */
const Texts = z.union([z.string(), z.array(TextItem).min(1)]);

export const ToolCall = z.object({
  id: z.string().min(1),
  type: z.literal("function"),
  function: z.object({ name: ToolName, arguments: ArgumentsText }),
});

export const Tool = z.object({
  type: z.literal("function"),
  function: z.object({ name: ToolName, description: z.string(), parameters: ToolSchema }),
});

/**
 * The inner object is strict, unlike its neighbours: a further member beside `filename` and
 * `file_data` is refused instead of ignored.
 */
const PdfItem = z.object({
  type: z.literal("file"),
  file: z.strictObject({
    filename: z.string().min(1),
    file_data: z.string().regex(/^data:application\/pdf;base64,./),
  }),
});

/**
 * The refinement separates "" from null: an assistant message with empty text passes alone, while
 * one with null or absent content needs tool calls.
 */
const Message = z.discriminatedUnion("role", [
  z.object({ role: z.enum(["system", "developer"]), content: Texts }),
  z.object({
    role: z.literal("user"),
    content: z.union([z.string(), z.array(z.union([TextItem, ImageItem, PdfItem])).min(1)]),
  }),
  z
    .object({
      role: z.literal("assistant"),
      content: Texts.nullish(),
      tool_calls: z.array(ToolCall).min(1).optional(),
    })
    .refine(
      (message) => typeof message.content === "string" || message.content || message.tool_calls,
      "content can only be null when there are tool calls",
    ),
  z.object({ role: z.literal("tool"), tool_call_id: z.string().min(1), content: Texts }),
]);

/**
 * Fields not listed here are ignored, not refused, because `z.object` isn't strict. The final
 * refinement ties `tool_choice` to `tools`, even for "none".
 */
const Body = z
  .object({
    model: z.string().min(1),
    messages: z.array(Message).min(1),
    stream: z.literal(true, "only streamed replies are scripted"),
    stream_options: z.object({ include_usage: z.boolean() }).optional(),
    max_tokens: z.int().min(1).optional(),
    max_completion_tokens: z.int().min(1).optional(),
    temperature: z.number().min(0).max(2).optional(),
    tools: z.array(Tool).min(1).optional(),
    tool_choice: z
      .union([
        z.enum(["none", "auto", "required"]),
        z.object({ type: z.literal("function"), function: z.object({ name: ToolName }) }),
      ])
      .optional(),
    reasoning_effort: z.enum(["none", "minimal", "low", "medium", "high", "xhigh"]).optional(),
  })
  .refine((body) => !body.tool_choice || body.tools, {
    path: ["tool_choice"],
    message: "only allowed when tools are specified",
  });

/** Each call's result must follow before anybody speaks again, and no result comes without its call. */
export function callsRefusal(body: JsonObject): ServiceError | undefined {
  // The ids of the latest calls that still wait for a result.
  let open = new Set<string>();
  for (const message of asObjects(body.messages)) {
    if (message.role === "tool") {
      // `delete` is true only for a waiting id, so a second result for the same call is refused
      // like one without a call.
      if (open.delete(asText(message.tool_call_id))) continue;
      return invalid(
        "Messages with role 'tool' must be a response to a preceding message with 'tool_calls'.",
      );
    }
    // Leaves the loop with the unanswered ids still in the set for the message below. After calls
    // a and b, a result for a and then a user message, it holds b.
    if (open.size > 0) break;
    // A message without calls leaves an empty set, so a tool result right after it is refused.
    open = new Set(asObjects(message.tool_calls).map((call) => asText(call.id)));
  }
  // Also reached at the end of the conversation, where calls without results are refused too.
  if (open.size === 0) return undefined;
  return invalid(
    "An assistant message with 'tool_calls' must be followed by tool messages responding to each " +
      `'tool_call_id'. These had no response: ${[...open].join(", ")}`,
  );
}

/**
 * System and developer messages count wherever they stand and are joined by blank lines. `images`
 * looks only for `image_url` items, so a PDF doesn't count as one.
 */
function read(body: JsonObject): Asked {
  const messages = asObjects(body.messages);
  const isSystem = ({ role }: JsonObject) => role === "system" || role === "developer";
  return {
    model: asText(body.model),
    system: messages.filter(isSystem).map(textOf).join("\n\n"),
    last: textOf(messages.at(-1) ?? {}),
    tools: asObjects(body.tools).map((tool) => asText(asObject(tool.function).name)),
    images: messages.some((message) =>
      asObjects(message.content).some((item) => item.type === "image_url"),
    ),
  };
}

function textOf({ content }: JsonObject): string {
  if (typeof content === "string") return content;
  return asObjects(content)
    .map((item) => asText(item.text))
    .join("\n");
}

/**
 * Other reasons, such as "length", pass unchanged through the `??` in `end`.
 */
const REASONS: Record<string, string> = {
  end: "stop",
  calls: "tool_calls",
  refusal: "content_filter",
};

function writer(
  body: JsonObject,
  usage: ReplyUsage | undefined,
  variant: ChatCompletionsVariant,
): ReplyWriter {
  // Built once per reply, so its chunks share one id and one creation time, in seconds.
  const head = {
    id: `chatcmpl-${randomUUID()}`,
    object: "chat.completion.chunk",
    created: Math.floor(Date.now() / 1000),
    model: body.model,
  };
  const event = (fields: JsonObject) => `data: ${JSON.stringify({ ...head, ...fields })}\n\n`;
  // `finish_reason` stays null until the chunk that `end` writes.
  const delta = (part: JsonObject) =>
    event({ choices: [{ index: 0, delta: part, finish_reason: null }] });
  const thinking = variant.thinking ?? reasoningContent;
  const text = variant.text ?? ((piece) => piece);
  const callId = variant.callId ?? newCallId;
  const wantsUsage = variant.alwaysUsage || asObject(body.stream_options).include_usage === true;
  // The place of the next call in this reply: the first gets index 0, the second 1. Clients join
  // argument fragments by it.
  let calls = 0;

  return {
    text: (step) =>
      inPieces(step.text, step.pieces).map((piece) =>
        delta(step.refusal ? { refusal: piece } : { content: text(piece) }),
      ),
    thinking: (step) => thinking(step).map(delta),
    call: (step) => callDeltas(step, calls++, callId).map((call) => delta({ tool_calls: [call] })),
    // The order matters: the finish reason, then the usage in a chunk with empty `choices`, then
    // `[DONE]`, after which clients stop reading. Without scripted usage neither `closing` nor the
    // usage chunk appears.
    end: (reason) => [
      event({
        choices: [{ index: 0, delta: {}, finish_reason: REASONS[reason] ?? reason }],
        ...(usage && variant.closing?.(usage)),
      }),
      ...(usage && wantsUsage ? [event({ choices: [], usage: usageOf(usage) })] : []),
      "data: [DONE]\n\n",
    ],
    // Stands without `head`, since an error is not a chunk of the completion.
    error: (error) => [`data: ${JSON.stringify((variant.errorEvent ?? errorBody)(error))}\n\n`],
    raw: (data) => `data: ${data}\n\n`,
  };
}

function reasoningContent({ thinking, pieces }: ThinkingStep): JsonObject[] {
  return inPieces(thinking, pieces).map((piece) => ({ reasoning_content: piece }));
}

/** The first fragment names the call, the others carry its arguments piece by piece. */
function callDeltas(step: CallStep, place: number, callId: () => string): JsonObject[] {
  // The default applies only to undefined, so `callId` isn't called for a scripted id; null
  // survives and leaves the id out.
  const { call: name, args, id = callId(), pieces } = step;
  // `index: false` in the script removes the index from every fragment of the call.
  const index = step.index === false ? {} : { index: place };
  // A string is sent verbatim, valid JSON or not. Undefined stays undefined, which also drops
  // `arguments` from the first fragment.
  const text = typeof args === "string" ? args : args && JSON.stringify(args);
  return [
    {
      ...index,
      ...(id !== null && { id }),
      type: "function",
      function: { name, ...(text !== undefined && { arguments: "" }) },
    },
    ...inPieces(text ?? "", pieces).map((piece) => ({ ...index, function: { arguments: piece } })),
  ];
}

/**
 * Cached and reasoning tokens are details of the two counts and aren't added again: input 100 and
 * output 20 total 120, however many were cached.
 */
function usageOf({ input, output, cached, written, reasoning }: ReplyUsage): JsonObject {
  return {
    prompt_tokens: input,
    completion_tokens: output,
    total_tokens: input + output,
    prompt_tokens_details: { cached_tokens: cached, cache_write_tokens: written },
    completion_tokens_details: { reasoning_tokens: reasoning },
  };
}
