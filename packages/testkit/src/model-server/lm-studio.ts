import { chatCompletions, errorBody } from "./chat-completions.ts";
import { inPieces, type Service } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** LM Studio: its own list tells a model's kind and which ones are loaded. */
export function lmStudio({ models }: ServiceOptions): Service {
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
            loaded_instances: model.loaded === false ? [] : [{ id: model.id, config: {} }],
            capabilities: {
              vision: model.vision ?? false,
              trained_for_tool_use: model.tools ?? true,
            },
            ...model.entry,
          })),
        }),
      "POST /v1/chat/completions": chatCompletions({
        thinking: (step) =>
          inPieces(step.thinking, step.pieces).map((piece) => ({ reasoning: piece })),
        errors: {
          "too-long": {
            message:
              "The number of tokens to keep from the initial prompt is greater than the context length.",
          },
        },
      }),
    },
  };
}
