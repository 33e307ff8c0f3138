/*
 * Puts three wire formats behind one service and lets each take only the models whose names fit
 * it. The formats stay as they are elsewhere; just their refusal is wrapped.
 */
import { anthropic } from "./anthropic.ts";
import { chatCompletions, errorBody } from "./chat-completions.ts";
import { asText } from "./json.ts";
import { responses } from "./responses.ts";
import { bearerOf, invalid, type Route, type Service } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** OpenCode Zen: every maker's models in that maker's own format alone. */
export function opencode(options: ServiceOptions): Service {
  // A route may also be a plain function or be absent, and neither has a refusal to wrap, so this
  // throws while the service is being built, before any request.
  const only = (wanted: RegExp, format: Route | undefined): Route => {
    if (!format || typeof format === "function") throw new Error("A model’s route was expected.");
    return {
      ...format,
      // The model's name is judged before the format's own checks. With the patterns below, gpt-5
      // belongs to Responses, gpt-oss to Chat Completions, and a gemini- name to none of the
      // three.
      refusal: (body, headers) =>
        wanted.test(asText(body.model))
          ? format.refusal(body, headers)
          : invalid(`Model ${body.model} is not supported in this format`),
    };
  };
  return {
    errorBody,
    keyOf: (exchange) => bearerOf(exchange) ?? asText(exchange.headers["x-api-key"]),
    open: ["/inference/v1/models"],
    routes: {
      "GET /inference/v1/models": (exchange) =>
        exchange.json({ object: "list", data: options.models.map(({ id }) => ({ id })) }),
      "POST /inference/openai/v1/responses": only(/^gpt-\d/, responses),
      "POST /inference/anthropic/v1/messages": only(
        /^claude-/,
        anthropic(options).routes["POST /v1/messages"],
      ),
      "POST /inference/openai/v1/chat/completions": only(
        /^(?!gpt-\d|claude-|gemini-)/,
        chatCompletions(),
      ),
    },
  };
}
