/*
 * Decides whether a request body for the Messages API is refused, and with which words. The
 * version header and the shape of the body come first; then a chain of rules looks at what the
 * schema leaves open, such as calls against their results, the model's version and earlier
 * signatures. Each rule returns its complaint or undefined, and the first complaint becomes the
 * error. Memory between requests lives only in `SignedThinking`, so the caller has to pass the
 * same instance each time for signatures to be checked.
 */
import type { IncomingHttpHeaders } from "node:http";
import { z } from "zod";
import { asObject, asObjects, asText, isObject, type JsonObject } from "./json.ts";
import { NotEmpty, schemaRefusal, ToolSchema } from "./request-check.ts";
import { invalid, type ScriptedModel, type ServiceError } from "./service.ts";

/** What the Messages API says to a body that it doesn't take. */
export function anthropicRefusal(
  body: JsonObject,
  headers: IncomingHttpHeaders,
  models: ScriptedModel[],
  signatures = new SignedThinking(),
): ServiceError | undefined {
  if (!headers["anthropic-version"]) return invalid("anthropic-version: header is required");
  const refusal = schemaRefusal(Body, body);
  if (refusal) return refusal;
  const problem =
    cacheProblem(body) ??
    toolsProblem(body) ??
    callsProblem(asObjects(body.messages)) ??
    endingProblem(asObjects(body.messages)) ??
    samplingProblem(body) ??
    thinkingProblem(body) ??
    bindingProblem(body, asText(headers["anthropic-beta"])) ??
    signatures.problem(body) ??
    lengthProblem(body, models);
  return problem ? invalid(problem) : undefined;
}

export function countRefusal(
  body: JsonObject,
  headers: IncomingHttpHeaders,
): ServiceError | undefined {
  const extra = ["max_tokens", "stream", "temperature"].find((field) => field in body);
  if (extra) return invalid(`${extra}: Extra inputs are not permitted`);
  // `Body` requires `max_tokens` and `stream`, which a count may not send, so they are filled in.
  // With no models there is no output limit to break, and a new `SignedThinking` knows no
  // signatures, so neither rule can complain. A thinking budget still has to be below 200,000.
  return anthropicRefusal({ ...body, max_tokens: 200_000, stream: true }, headers, []);
}

/**
 * Spread into the blocks that may carry a mark; a strict block without it, such as thinking,
 * refuses the field. Null is taken and isn't counted as a mark.
 */
const Cached = {
  cache_control: z
    .strictObject({ type: z.literal("ephemeral"), ttl: z.enum(["5m", "1h"]).optional() })
    .nullish(),
};
const Text = z.strictObject({
  type: z.literal("text"),
  text: NotEmpty.regex(/\S/, "text content blocks must contain non-whitespace text"),
  ...Cached,
});
const Image = z.strictObject({
  type: z.literal("image"),
  source: z.strictObject({
    type: z.literal("base64"),
    media_type: z.enum(["image/jpeg", "image/png", "image/gif", "image/webp"]),
    data: z.base64().min(1),
  }),
  ...Cached,
});
const Document = z.strictObject({
  type: z.literal("document"),
  source: z.discriminatedUnion("type", [
    z.strictObject({
      type: z.literal("base64"),
      media_type: z.literal("application/pdf"),
      data: z.base64().min(1),
    }),
    z.strictObject({
      type: z.literal("text"),
      media_type: z.literal("text/plain"),
      data: z.string(),
    }),
  ]),
  title: z.string().max(500).nullish(),
  ...Cached,
});
const CallId = z.string().regex(/^[a-zA-Z0-9_-]+$/);
const ToolResult = z
  .strictObject({
    type: z.literal("tool_result"),
    tool_use_id: CallId,
    content: z
      .union([z.string(), z.array(z.discriminatedUnion("type", [Text, Image, Document]))])
      .optional(),
    is_error: z.boolean().optional(),
    ...Cached,
  })
  .refine(
    ({ is_error, content }) =>
      !is_error || !Array.isArray(content) || content.every(({ type }) => type === "text"),
    "all content must be type `text` if `is_error` is true",
  );

const AssistantBlock = z.discriminatedUnion("type", [
  Text,
  z.strictObject({
    type: z.literal("thinking"),
    thinking: z.string(),
    signature: z.string().min(1),
  }),
  z.strictObject({ type: z.literal("redacted_thinking"), data: z.string().min(1) }),
  z.strictObject({
    type: z.literal("tool_use"),
    id: CallId,
    name: z.string().min(1).max(200),
    input: z.record(z.string(), z.unknown()),
    ...Cached,
  }),
]);

/**
 * Strict objects refuse fields that aren't listed, so one like `store` fails here. A new field has
 * to be added before a test can send it.
 */
const Body = z.strictObject({
  model: z.string().min(1),
  max_tokens: z.int().min(1),
  messages: z
    .array(
      z.discriminatedUnion("role", [
        z.strictObject({
          role: z.literal("user"),
          content: z.union([
            NotEmpty,
            z.array(z.discriminatedUnion("type", [Text, Image, Document, ToolResult])).min(1),
          ]),
        }),
        z.strictObject({
          role: z.literal("assistant"),
          content: z.union([NotEmpty, z.array(AssistantBlock).min(1)]),
        }),
      ]),
    )
    .min(1)
    .refine((messages) => messages[0]?.role === "user", 'first message must use the "user" role'),
  stream: z.literal(true, "only streamed replies are scripted"),
  system: z.union([z.string(), z.array(Text)]).optional(),
  tools: z
    .array(
      z.strictObject({
        name: z.string().regex(/^[a-zA-Z0-9_-]{1,128}$/),
        description: z.string().optional(),
        input_schema: ToolSchema,
        ...Cached,
      }),
    )
    .optional(),
  tool_choice: z
    .discriminatedUnion("type", [
      z.strictObject({ type: z.enum(["auto", "any", "none"]) }),
      z.strictObject({ type: z.literal("tool"), name: z.string() }),
    ])
    .optional(),
  thinking: z
    .discriminatedUnion("type", [
      z.strictObject({ type: z.literal("disabled") }),
      z.strictObject({ type: z.literal("enabled"), budget_tokens: z.int().min(1024) }),
      z.strictObject({
        type: z.literal("adaptive"),
        display: z.enum(["summarized", "omitted"]).optional(),
        block_binding: z
          .strictObject({ prefix_mismatch_behavior: z.enum(["error", "drop_block"]) })
          .optional(),
      }),
    ])
    .optional(),
  output_config: z
    .strictObject({ effort: z.enum(["low", "medium", "high", "xhigh", "max"]) })
    .optional(),
  temperature: z.number().min(0).max(1).optional(),
});

function cacheProblem(body: JsonObject): string | undefined {
  const marks = countMarks([body.system, body.tools, body.messages]);
  return marks > 4
    ? `A maximum of 4 blocks with cache_control may be provided. Found ${marks}.`
    : undefined;
}

/**
 * Goes down through `content` only, so a marked tool result that holds a marked text counts as
 * two, while a `cache_control` inside a call's `input` isn't counted.
 */
function countMarks(value: unknown): number {
  if (Array.isArray(value)) return value.reduce((sum, each) => sum + countMarks(each), 0);
  if (!isObject(value)) return 0;
  return (value.cache_control ? 1 : 0) + countMarks(value.content);
}

function toolsProblem(body: JsonObject): string | undefined {
  const tools = asObjects(body.tools);
  if (body.tool_choice && tools.length === 0)
    return "tool_choice may only be specified while providing tools";
  if (new Set(tools.map((tool) => tool.name)).size < tools.length)
    return "tools: Tool names must be unique.";
  for (const [place, tool] of tools.entries()) {
    const schema = asObject(tool.input_schema);
    if (schema.oneOf || schema.allOf || schema.anyOf)
      return `tools.${place}.custom.input_schema: input_schema does not support oneOf, allOf, or anyOf at the top level`;
    const key = Object.keys(asObject(schema.properties)).find((name) => !PROPERTY.test(name));
    if (key !== undefined)
      return `tools.${place}.custom.input_schema.properties: Property keys should match pattern '${PROPERTY.source}'`;
  }
  return undefined;
}

const PROPERTY = /^[a-zA-Z0-9_.-]{1,64}$/;

/** The results of a message's calls stand at the beginning of the next one, all of them and no others. */
function callsProblem(messages: JsonObject[]): string | undefined {
  // Holds the call ids of the message before, which the present one has to answer. It is empty for
  // the first message, so `place - 1` below can't become -1.
  let open: string[] = [];
  for (const [place, message] of messages.entries()) {
    const blocks = asObjects(message.content);
    // Only results before the first other block count as answers. With a text in front of the
    // result of `a`, `leading` is empty and `a` is reported missing.
    const firstOther = blocks.findIndex((block) => block.type !== "tool_result");
    const leading = firstOther < 0 ? blocks : blocks.slice(0, firstOther);
    const answered = new Set(leading.map((block) => asText(block.tool_use_id)));
    const missing = open.filter((id) => !answered.has(id));
    if (missing.length > 0)
      return `messages.${place - 1}: \`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${missing.join(", ")}`;
    const results = blocks.filter((block) => block.type === "tool_result");
    const stray = results.find((block) => !open.includes(asText(block.tool_use_id)));
    if (stray)
      return `messages.${place}: unexpected \`tool_use_id\` found in \`tool_result\` blocks: ${stray.tool_use_id}`;
    // By here the open calls are answered and no result is stray, so more results than distinct
    // ids means a repeat: two results for `a` are 2 against 1. This also catches a repeat that
    // stands behind a text.
    if (results.length > answered.size) return "each tool_use must have a single result";
    open = blocks.filter((block) => block.type === "tool_use").map((block) => asText(block.id));
    if (new Set(open).size < open.length) return "`tool_use` ids must be unique";
  }
  // Calls in the last message have no next message to answer them, so the loop can't report them.
  return open.length > 0
    ? `\`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${open.join(", ")}`
    : undefined;
}

/**
 * The pattern matches both `thinking` and `redacted_thinking`, in any assistant message and not
 * just the last.
 */
function endingProblem(messages: JsonObject[]): string | undefined {
  const place = messages.findIndex(
    ({ role, content }) =>
      role === "assistant" && /thinking$/.test(asText(asObjects(content).at(-1)?.type)),
  );
  return place < 0
    ? undefined
    : `messages.${place}: The final block in an assistant message cannot be \`thinking\`.`;
}

/**
 * From 4.7 on a temperature is refused whatever its value, even 1. Older models are held to 1 only
 * while thinking. NaN fails the comparison, so a model of unknown version falls under the older
 * rule.
 */
function samplingProblem({ model, temperature, thinking }: JsonObject): string | undefined {
  if (temperature === undefined) return undefined;
  if (versionOf(model) >= 4.07) return "`temperature` is deprecated for this model.";
  return isThinking(thinking) && temperature !== 1
    ? "`temperature` may only be set to 1 when thinking is enabled."
    : undefined;
}

function isThinking(thinking: unknown): boolean {
  const { type } = asObject(thinking);
  return type === "enabled" || type === "adaptive";
}

function thinkingProblem(body: JsonObject): string | undefined {
  if (!isThinking(body.thinking)) return undefined;
  const { type, budget_tokens: budget } = asObject(body.thinking);
  const version = versionOf(body.model);
  // Adaptive thinking starts at 4.6 and a fixed budget ends before 4.7, so 4.6 takes both.
  // Adaptive requests return here, before the budget and the first block of the turn are looked
  // at.
  if (type === "adaptive")
    return version < 4.06 ? "adaptive thinking is not supported on this model" : undefined;
  if (version >= 4.07)
    return '"thinking.type.enabled" is not supported for this model. Use "thinking.type.adaptive".';
  if (Number(budget) >= Number(body.max_tokens))
    return "`max_tokens` must be greater than `thinking.budget_tokens`.";
  const first = asObjects(currentTurn(asObjects(body.messages))?.content)[0];
  if (!first || first.type === "thinking" || first.type === "redacted_thinking") return undefined;
  return (
    `messages: Expected \`thinking\` or \`redacted_thinking\`, but found \`${first.type}\`. When \`thinking\` is ` +
    "enabled, a final `assistant` message must start with a thinking block."
  );
}

const BINDING_BETA = "thinking-binding-controls-2026-08-01";

/**
 * Field and beta have to come together: the field without the beta is treated as unknown, and the
 * beta without the field is refused as well.
 */
function bindingProblem({ thinking }: JsonObject, betas: string): string | undefined {
  const hasField = "block_binding" in asObject(thinking);
  const hasBeta = betas.split(",").includes(BINDING_BETA);
  if (hasField && !hasBeta)
    return "thinking.adaptive.block_binding: Extra inputs are not permitted";
  return hasBeta && !hasField ? `anthropic-beta: ${BINDING_BETA} needs block_binding` : undefined;
}

/** Newer models sign their thinking together with all that stood before it. */
export class SignedThinking {
  /**
   * From a signature to the prefixes it was given for. A set, because the same signature can be
   * signed again in another conversation while the earlier one stays valid.
   */
  readonly #signed = new Map<string, Set<string>>();

  /**
   * Call this with the body that is being answered, since the reply will stand right behind its
   * messages: after a body of 1 message the thinking comes back at place 1, where `problem`
   * compares that same first message.
   */
  sign(signature: string, body: JsonObject): void {
    if (!isBound(body.model)) return;
    const known = this.#signed.get(signature) ?? new Set();
    this.#signed.set(signature, known.add(prefixOf(body, asObjects(body.messages).length)));
  }

  problem(body: JsonObject): string | undefined {
    const { prefix_mismatch_behavior: behavior } = asObject(asObject(body.thinking).block_binding);
    if (behavior === "drop_block" || !isBound(body.model)) return undefined;
    for (const [place, { content }] of asObjects(body.messages).entries()) {
      // Only a signature that `sign` has recorded can be unfit; one it doesn't know passes.
      const unfit = asObjects(content).findIndex(({ signature }) => {
        const known = this.#signed.get(asText(signature));
        return known && !known.has(prefixOf(body, place));
      });
      if (unfit >= 0)
        return `messages.${place}.content.${unfit}: Invalid \`signature\` in \`thinking\` block`;
    }
    return undefined;
  }
}

/**
 * Written as a negation because of NaN: a model of unknown version counts as bound, which `>= 5`
 * would not give.
 */
const isBound = (model: unknown) => !(versionOf(model) < 5);

/**
 * The message at `place` is left out, as thinking is bound to what stands before its message.
 * Cache marks are dropped at any depth, so moving one between requests keeps signatures valid,
 * while a changed text in the system prompt, tools or earlier messages breaks them.
 */
const prefixOf = ({ system, tools, messages }: JsonObject, place: number) =>
  JSON.stringify([system, tools, asObjects(messages).slice(0, place)], (name, value) =>
    name === "cache_control" ? undefined : value,
  );

/** The assistant's first message since the person last spoke, when the model is to go on after tool results. */
function currentTurn(messages: JsonObject[]): JsonObject | undefined {
  let first: JsonObject | undefined;
  // Walks back from the end, so `first` ends up as the earliest assistant message of the turn. A
  // message that holds only results is stepped over. One with results and text is stepped over
  // only while no assistant message has been met, which means at the end of the conversation;
  // further back it is where the turn began.
  for (const message of messages.toReversed()) {
    const blocks = asObjects(message.content);
    const results = blocks.filter((block) => block.type === "tool_result").length;
    if (message.role === "assistant") first = message;
    // What the person adds behind the last results doesn't begin a new turn.
    else if (results === 0 || (first && results < blocks.length)) break;
  }
  return first;
}

/** 4.5 as 4.05, so that 4.10 comes after 4.9. A model of no known version is NaN, which no rule holds for. */
function versionOf(model: unknown): number {
  // The lookahead keeps a minor version from being cut out of a longer number:
  // `claude-opus-4-12345678` gives 4, while `claude-opus-4-5` gives 4.05.
  const [, major, minor = "0"] =
    /^claude-(?:[a-z]+-)?(\d+)(?:[-.](\d{1,2}))?(?!\d)/.exec(asText(model)) ?? [];
  return major ? Number(major) + Number(minor) / 100 : Number.NaN;
}

function lengthProblem(body: JsonObject, models: ScriptedModel[]): string | undefined {
  // A model that isn't listed or has no `output` has no limit here. `max_tokens` equal to the
  // limit passes.
  const most = models.find(({ id }) => id === body.model)?.output;
  return most !== undefined && Number(body.max_tokens) > most
    ? `max_tokens: ${body.max_tokens} > ${most}, which is the maximum allowed number of output tokens for ${body.model}`
    : undefined;
}
