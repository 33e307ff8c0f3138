/*
 * Plays Mistral's model list, chat and billing pages. Most of the file is a strict schema that is
 * handed to the shared chat route, so that a request with unknown fields, a malformed call id or a
 * wrong last role is refused. The rest shapes what goes out: ids, signed thoughts and errors in
 * this service's own form.
 */
import { z } from "zod";
import { chatCompletions, Tool, ToolCall } from "./chat-completions.ts";
import { NotEmpty } from "./request-check.ts";
import { bearerOf, type ScriptedModel, type Service, type ServiceError } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** Mistral: Chat Completions whose content may be a list, with signed reasoning in it and short call ids. */
export function mistral({ models }: ServiceOptions): Service {
  return {
    errorBody,
    keyOf: bearerOf,
    routes: {
      "GET /v1/models": (exchange) => exchange.json({ object: "list", data: models.map(cardOf) }),
      "POST /v1/chat/completions": chatCompletions({
        schema: Body,
        alwaysUsage: true,
        // Takes nine base-36 digits after the `0.` of a random number. Short fractions are padded
        // with zeros, so 0.5, which is `0.i`, gives `i00000000`. The result has to satisfy
        // `CallId`, because a client sends the id back in its next request.
        callId: () => Math.random().toString(36).slice(2).padEnd(9, "0").slice(0, 9),
        // The whole thought goes out as one chunk, with any split into pieces ignored. The
        // `signature` key is left out when there is none.
        thinking: ({ thinking, signature }) => [
          {
            content: [
              {
                type: "thinking",
                thinking: [{ type: "text", text: thinking }],
                ...(signature && { signature }),
              },
            ],
          },
        ],
        errorEvent: errorBody,
        errors: {
          quota: { status: 402, type: "payment_required", message: "Payment required" },
          busy: { status: 503, type: "service_unavailable", message: "Service unavailable." },
          "bad-image": {
            type: "invalid_request_file",
            message: "The image could not be loaded as a valid image.",
          },
          "too-long": {
            type: "invalid_request_prompt_error",
            message: "Prompt contains 300000 tokens and exceeds the maximum context length 262144",
          },
        },
      }),
      "GET /v1/billing/budget": (exchange) =>
        exchange.json({
          vibe_budget: { usage_percentage: 12.5, reset_at: "2027-01-01T00:00:00Z" },
          payg_enabled: false,
        }),
      "GET /v1/billing/subscription": (exchange) =>
        exchange.json({ plan_name: "Pro", vibe_payg_enabled: false }),
    },
  };
}

/**
 * The fields lie at the top level, not under an `error` key, and the HTTP status is repeated in
 * the body.
 */
function errorBody({ status, type, message }: ServiceError): unknown {
  return { object: "error", message, type, param: null, code: null, raw_status_code: status };
}

/**
 * `reasoning` is true for anything scripted as thinking except `false`, even an empty list.
 * `entry` comes last and can replace any field, but a new `capabilities` replaces the whole
 * object.
 */
function cardOf({ id, name, context = 131_072, tools, vision, thinking, entry }: ScriptedModel) {
  return {
    id,
    object: "model",
    name: name ?? id,
    aliases: [],
    archived: false,
    deprecation: null,
    max_context_length: context,
    capabilities: {
      completion_chat: true,
      function_calling: tools ?? true,
      vision: vision ?? false,
      reasoning: thinking !== undefined && thinking !== false,
    },
    ...entry,
  };
}

const Text = z.strictObject({ type: z.literal("text"), text: NotEmpty });
/**
 * The address is a plain string here, not an object with a `url`. A data URL needs at least one
 * character after the comma, so an empty picture is refused.
 */
const Image = z.strictObject({
  type: z.literal("image_url"),
  image_url: z.string().regex(/^(data:image\/[a-z+]+;base64,.|https?:)/),
});
const Document = z.strictObject({
  type: z.literal("document_url"),
  document_url: z.string().regex(/^(data:application\/pdf;base64,.|https?:)/),
  document_name: z.string().nullish(),
});
/**
 * The same shape that the reply sends, so a client can return a thought as it came. The signature
 * may be missing or null, and its value isn't checked.
 */
const Thinking = z.strictObject({
  type: z.literal("thinking"),
  thinking: z.array(Text),
  signature: z.string().nullish(),
});

/**
 * Exactly nine letters or digits: `abc123XYZ` passes, while `call_1234` fails for its underscore.
 * It holds for the calls and for the results that refer to them.
 */
const CallId = z
  .string()
  .regex(/^[a-zA-Z0-9]{9}$/, "Tool call id must be a-z, A-Z, 0-9, with a length of 9.");
/**
 * Content is either a bare string or a list with at least one item. This union lets an empty
 * string through, so the assistant message needs its own check below.
 */
const contentOf = <Item extends z.ZodType>(item: Item) =>
  z.union([z.string(), z.array(item).min(1)]);

/**
 * Strict at every level written here, so an unlisted field such as `stream_options` is an error
 * and not ignored. An assistant message with content `""` and no calls fails because both lengths
 * are zero or missing, while null content with a call passes. The conversation must end with a
 * user or tool message. Nothing here checks that a tool result's id belongs to an earlier call.
 */
const Body = z.strictObject({
  model: z.string().min(1),
  messages: z
    .array(
      z.discriminatedUnion("role", [
        z.strictObject({ role: z.literal("system"), content: contentOf(Text) }),
        z.strictObject({
          role: z.literal("user"),
          content: contentOf(z.discriminatedUnion("type", [Text, Image, Document])),
        }),
        z
          .strictObject({
            role: z.literal("assistant"),
            content: contentOf(z.discriminatedUnion("type", [Text, Thinking])).nullish(),
            tool_calls: z.array(ToolCall.extend({ id: CallId })).optional(),
          })
          .refine(
            (message) => message.content?.length || message.tool_calls?.length,
            "Assistant message must have either content or tool_calls, but not none.",
          ),
        z.strictObject({
          role: z.literal("tool"),
          tool_call_id: CallId,
          name: z.string().nullish(),
          content: contentOf(Text),
        }),
      ]),
    )
    .min(1)
    .refine(
      (messages) => messages.at(-1)?.role === "user" || messages.at(-1)?.role === "tool",
      "Expected last role User or Tool for serving",
    ),
  stream: z.literal(true, "only streamed replies are scripted"),
  max_tokens: z.int().min(1).optional(),
  temperature: z.number().min(0).max(1.5).optional(),
  tools: z.array(Tool).optional(),
  tool_choice: z
    .union([
      z.enum(["none", "auto", "any", "required"]),
      z.strictObject({
        type: z.literal("function"),
        function: z.strictObject({ name: z.string() }),
      }),
    ])
    .optional(),
  reasoning_effort: z.enum(["none", "low", "medium", "high", "max"]).optional(),
  prompt_cache_key: z.string().optional(),
});
