/*
 * Plays LM Studio's two model lists, its load call, decisions and chat. One set of loaded model
 * ids, made anew for each service, ties them together: the load route adds to it, the native list
 * shows it, and decisions are refused for a model outside it. The chat route isn't given the set,
 * so loading makes no difference there.
 */
import { chatCompletions, errorBody } from "./chat-completions.ts";
import { openAiDecisions } from "./decisions.ts";
import { asText } from "./json.ts";
import { inPieces, invalid, type Service } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** LM Studio: its own list tells a model's kind and which ones are loaded. */
export function lmStudio({ models }: ServiceOptions): Service {
  // A model counts as loaded unless the script says `loaded: false`. Without a scripted context, a
  // loaded instance reports 4096 tokens while the model's maximum reads 32768.
  const loaded = new Set(models.filter((model) => model.loaded !== false).map(({ id }) => id));
  return {
    errorBody,
    routes: {
      "GET /v1/models": (exchange) =>
        exchange.json({
          object: "list",
          data: models.map(({ id }) => ({ id, object: "model", owned_by: "organization_owner" })),
        }),
      "GET /api/v1/models": (exchange) =>
        exchange.json({
          models: models.map((model) => ({
            type: "llm",
            key: model.id,
            display_name: model.name ?? model.id,
            max_context_length: model.context ?? 32768,
            loaded_instances: loaded.has(model.id)
              ? [{ id: model.id, config: { context_length: model.context ?? 4096 } }]
              : [],
            capabilities: {
              vision: model.vision ?? false,
              trained_for_tool_use: model.tools ?? true,
            },
            ...model.entry,
          })),
        }),
      "POST /api/v1/models/load": (exchange) => {
        // The id isn't checked against the scripted models, and nothing takes it out again.
        // Loading twice changes nothing, since this is a set.
        loaded.add(asText(exchange.body.model));
        exchange.json({ status: "loaded" });
      },
      "POST /v1/decisions": (exchange) => {
        if (loaded.has(asText(exchange.body.model))) openAiDecisions(exchange, errorBody);
        else exchange.json(errorBody(invalid("The model is not loaded")), 400);
      },
      "POST /v1/chat/completions": chatCompletions({
        withoutWebp: true,
        // Thoughts go out under `reasoning`, with one delta for each piece.
        thinking: (step) =>
          inPieces(step.thinking, step.pieces).map((piece) => ({ reasoning: piece })),
        errors: {
          "too-long": {
            message:
              "The model is loaded with context length of only 4096 tokens, which is not enough.",
          },
        },
      }),
    },
  };
}
