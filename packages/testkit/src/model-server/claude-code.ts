import { anthropic } from "./anthropic.ts";
import type { Service } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** What the scripted coding program asks: the Messages API, its list of models, and a place to say that it runs. */
export function claudeCode(options: ServiceOptions): Service {
  const service = anthropic(options);
  return {
    ...service,
    open: ["/cli/started", "/cli/input", "/cli/models"],
    routes: {
      ...service.routes,
      "POST /cli/started": (exchange) => exchange.json({}),
      "POST /cli/input": (exchange) => exchange.json({}),
      "GET /cli/models": (exchange) =>
        exchange.json(
          options.models.map(({ id, name, thinking, entry }) => ({
            value: id,
            resolvedModel: id,
            displayName: name ?? id,
            supportsEffort: Array.isArray(thinking),
            ...(Array.isArray(thinking) && { supportedEffortLevels: thinking }),
            ...entry,
          })),
        ),
    },
  };
}
