/*
 * Combines Chat Completions, adapted by options, with a public model list and a sign-in that ends
 * in an API key. The sign-in runs from the /auth page, which has AuthorizationCodes agree to the
 * callback, to the keys route, which redeems the code with its verifier. Both routes share the one
 * AuthorizationCodes made for this service.
 */
import { AuthorizationCodes } from "./authorization-codes.ts";
import { chatCompletions } from "./chat-completions.ts";
import type { JsonObject } from "./json.ts";
import type { ThinkingStep } from "./script.ts";
import {
  bearerOf,
  inPieces,
  invalid,
  type ScriptedModel,
  type Service,
  type ServiceError,
} from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** OpenRouter: reasoning comes as text and as details that go back as they came. It also mints keys. */
export function openrouter({ models }: ServiceOptions): Service {
  // These errors are laid over the general ones field by field: too-long changes only the message
  // here, while quota changes status, type and message.
  const chat = chatCompletions({
    takesFiles: true,
    thinking: withDetails,
    alwaysUsage: true,
    errorEvent: errorBody,
    errors: {
      quota: { status: 402, type: "payment_required", message: "Insufficient credits" },
      "too-long": { message: "This endpoint's maximum context length is 131072 tokens." },
    },
  });
  const codes = new AuthorizationCodes();
  return {
    errorBody,
    keyOf: bearerOf,
    open: ["/auth", "/api/v1/auth/keys", "/api/v1/models"],
    routes: {
      "GET /api/v1/models": (exchange) => exchange.json({ data: models.map(entryOf) }),
      "POST /api/v1/chat/completions": chat,
      "GET /auth": (exchange) => {
        const callback = exchange.log.query.get("callback_url") ?? exchange.address;
        // After a plain http host a colon or slash must follow, so a longer name that merely
        // begins with localhost doesn't pass. With https any host does.
        const isAllowed = /^(https:|http:\/\/(localhost|127\.0\.0\.1)[:/])/.test(callback);
        // It knows no state.
        exchange.log.query.delete("state");
        if (isAllowed) codes.agree(exchange, callback);
        else exchange.send(400, "callback_url must be https or localhost");
      },
      "POST /api/v1/auth/keys": (exchange) => {
        const { code, code_verifier: verifier } = exchange.body;
        if (codes.redeem(code, verifier)) exchange.json({ key: "sk-or-v1-scripted" });
        else exchange.json(errorBody(invalid("Invalid code or code_verifier")), 400);
      },
    },
  };
}

/**
 * The code is the HTTP status as a number; the error's type moves into the metadata.
 */
function errorBody({ status, type, message }: ServiceError): unknown {
  return { error: { code: status, message, metadata: { error_type: type } } };
}

function entryOf(model: ScriptedModel): JsonObject {
  // Tools count as supported unless the model says false, whereas thinking and vision must be
  // switched on. An unset output limit is listed as null, and an unset context as 131072 in both
  // places that show it.
  const { context = 131_072, output = null, tools = true, thinking, vision } = model;
  return {
    id: model.id,
    name: model.name ?? model.id,
    context_length: context,
    architecture: { input_modalities: vision ? ["text", "image"] : ["text"] },
    pricing: { prompt: "0.000001", completion: "0.000002" },
    top_provider: { context_length: context, max_completion_tokens: output },
    supported_parameters: [
      "max_tokens",
      "temperature",
      ...(tools ? ["tools", "tool_choice"] : []),
      ...(thinking ? ["reasoning", "include_reasoning"] : []),
    ],
    ...model.entry,
  };
}

/** Each piece in both forms; the signature comes last, on its own. */
function withDetails({ thinking, signature, redacted, pieces }: ThinkingStep): JsonObject[] {
  // The same format and index go into each detail, which marks the pieces and the signature as
  // parts of one block.
  const detail = { format: "anthropic-claude-v1", index: 0 };
  // Redacted thinking goes out whole as encrypted data, with no readable reasoning beside it;
  // pieces and signature play no part.
  if (redacted)
    return [{ reasoning_details: [{ ...detail, type: "reasoning.encrypted", data: thinking }] }];
  const text = { ...detail, type: "reasoning.text" };
  return [
    ...inPieces(thinking, pieces).map((piece) => ({
      reasoning: piece,
      reasoning_details: [{ ...text, text: piece }],
    })),
    ...(signature ? [{ reasoning_details: [{ ...text, signature }] }] : []),
  ];
}
