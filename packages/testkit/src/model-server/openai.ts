/*
 * Serves a model list, the Responses format and a decisions route, all with the same error body
 * and with keys read by bearerOf. In the list a model's entry is spread last, so it can replace
 * the id, object or owner.
 */
import { errorBody } from "./chat-completions.ts";
import { openAiDecisions } from "./decisions.ts";
import { responses } from "./responses.ts";
import { bearerOf, type Service } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

export function openai({ models }: ServiceOptions): Service {
  return {
    errorBody,
    keyOf: bearerOf,
    routes: {
      "GET /v1/models": (exchange) =>
        exchange.json({
          object: "list",
          data: models.map(({ id, entry }) => ({
            id,
            object: "model",
            owned_by: "openai",
            ...entry,
          })),
        }),
      "POST /v1/responses": responses,
      "POST /v1/decisions": (exchange) => openAiDecisions(exchange, errorBody),
    },
  };
}
