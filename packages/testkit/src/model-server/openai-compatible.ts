import { chatCompletions, errorBody } from "./chat-completions.ts";
import type { Service } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** A plain server of the kind that many programs offer: a list of models and Chat Completions. */
export function openaiCompatible({ models }: ServiceOptions): Service {
  return {
    errorBody,
    routes: {
      "GET /v1/models": (exchange) =>
        exchange.json({
          object: "list",
          data: models.map(({ id, context, entry }) => ({
            id,
            object: "model",
            owned_by: "scripted",
            ...(context && { max_model_len: context }),
            ...entry,
          })),
        }),
      "POST /v1/chat/completions": chatCompletions(),
    },
  };
}
