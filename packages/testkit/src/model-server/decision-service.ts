/*
 * Offers a model list that holds nothing but ids and one route for decisions, whose refusals take
 * the error shape of Chat Completions; no route writes text.
 */
import { errorBody } from "./chat-completions.ts";
import { systemOne } from "./decisions.ts";
import { bearerOf, type Service } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** A hosted service that only makes decisions. */
export function decisionService({ models }: ServiceOptions): Service {
  return {
    errorBody,
    keyOf: bearerOf,
    routes: {
      "GET /v1/models": (exchange) => exchange.json({ data: models.map(({ id }) => ({ id })) }),
      "POST /v1/systemone": (exchange) => systemOne(exchange, errorBody),
    },
  };
}
