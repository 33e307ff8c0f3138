/*
 * Offers scripted models over both Chat Completions and Responses, with Copilot's header and
 * endpoint rules in front of each format. One list of entries, built at the start, feeds the model
 * list, the endpoint check and the automatic choice, so an override in a model's `entry` affects
 * all three.
 */
import { randomUUID } from "node:crypto";
import { chatCompletions, errorBody } from "./chat-completions.ts";
import { asText } from "./json.ts";
import { responses } from "./responses.ts";
import { bearerOf, invalid, type ScriptedModel, type Service, type WireFormat } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** GitHub Copilot's API. Which of the two formats a model speaks stands in its `supported_endpoints`. */
export function copilot({ models }: ServiceOptions): Service {
  const list = models.map(entryOf);
  // Copies the format and replaces only its check, so reading and replying stay those of the
  // shared format.
  const only = (path: string, format: WireFormat): WireFormat => ({
    ...format,
    // Headers are judged first, then the model's limits, and the format's own check comes last.
    refusal: (body, headers) => {
      if (!headers["editor-version"]) return invalid("missing Editor-Version header for IDE auth");
      if (!headers["x-interaction-id"]) return invalid("missing X-Interaction-Id header");
      if (path === "/chat/completions" && /^gpt-/.test(asText(body.model)) && body.max_tokens)
        return invalid("Unsupported parameter: 'max_tokens' is not supported with this model.");
      // A model that isn't in the list skips the endpoint rule and goes straight to the format's
      // check.
      const model = list.find(({ id }) => id === body.model);
      return model && !model.supported_endpoints.includes(path)
        ? invalid(`model "${model.id}" is not accessible via the ${path} endpoint`)
        : format.refusal(body, headers);
    },
  });
  return {
    errorBody,
    keyOf: bearerOf,
    routes: {
      "GET /models": (exchange) => {
        // This route and `/auto` each compare the version header with a value of their own, so one
        // value can't serve both.
        if (exchange.headers["x-github-api-version"] === "2026-07-01")
          exchange.json({ object: "list", data: list });
        else exchange.json(errorBody(invalid("unsupported API version")), 400);
      },
      "POST /chat/completions": only("/chat/completions", chatCompletions()),
      "POST /responses": only("/responses", responses),
      "POST /auto": (exchange) => {
        const { prompt, tier } = exchange.body;
        // The first model is chosen whatever the tier or prompt. With no models `selected` is
        // undefined and JSON leaves the member out.
        const [selected] = list;
        if (exchange.headers["x-github-api-version"] !== "2026-08-01")
          exchange.json(errorBody(invalid("unsupported API version")), 400);
        else if (typeof prompt !== "string" || !TIERS.includes(asText(tier)))
          exchange.json(errorBody(invalid("prompt and tier are required")), 400);
        else
          exchange.json({
            session_token: `auto-${randomUUID()}`,
            expires_at: Math.floor(Date.now() / 1000) + 1800,
            selected_model: selected,
          });
      },
    },
  };
}

/**
 * Declared after `copilot` but read only while a request is answered, when the module has finished
 * loading.
 */
const TIERS = ["efficiency", "balance", "intelligence"];

/**
 * Defaults fill in only what is undefined. The first model is the chat fallback, and `entry`,
 * spread last, can narrow `supported_endpoints` to one path.
 */
function entryOf(model: ScriptedModel, place: number) {
  const { context = 128_000, output = 16_384, tools = true, vision = false, thinking } = model;
  return {
    id: model.id,
    name: model.name ?? model.id,
    model_picker_enabled: true,
    is_chat_fallback: place === 0,
    policy: { state: "enabled" },
    supported_endpoints: ["/chat/completions", "/responses"],
    capabilities: {
      limits: { max_context_window_tokens: context, max_output_tokens: output },
      supports: { tool_calls: tools, vision, reasoning_effort: thinking ?? false },
    },
    ...model.entry,
  };
}
