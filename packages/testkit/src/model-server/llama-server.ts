/*
 * Answers as a llama.cpp server does, from the scripted models alone: health, model lists,
 * properties, token counts, decisions and chat. The `router` flag changes how models are listed
 * and how properties are looked up. Chat and decisions are handed to shared helpers, which get
 * this server's own error shape and, for chat, its closing timings.
 */
import { chatCompletions } from "./chat-completions.ts";
import { openAiDecisions } from "./decisions.ts";
import type { Exchange } from "./exchange.ts";
import { asText } from "./json.ts";
import type { ReplyUsage } from "./script.ts";
import type { ScriptedModel, Service, ServiceError } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** llama.cpp's server, with one model or as a router of several. */
export function llamaServer(options: ServiceOptions): Service {
  const { models, router = false } = options;
  return {
    errorBody,
    routes: {
      "GET /health": (exchange) => exchange.json({ status: "ok" }),
      "GET /models": (exchange) => exchange.json({ object: "list", data: listed(models, router) }),
      "GET /v1/models": (exchange) =>
        exchange.json({ object: "list", data: listed(models, router) }),
      "GET /props": (exchange) => tellProps(exchange, options),
      "POST /tokenize": (exchange) =>
        exchange.json({ tokens: tokensOf(asText(exchange.body.content)) }),
      "POST /v1/decisions": (exchange) => openAiDecisions(exchange, errorBody),
      "POST /v1/chat/completions": chatCompletions({
        withoutWebp: true,
        closing: timings,
        errorEvent: errorBody,
        errors: {
          "too-long": {
            type: "exceed_context_size_error",
            message: "the request exceeds the available context size, try increasing it",
          },
        },
      }),
    },
  };
}

function errorBody({ status, type, message }: ServiceError): unknown {
  return { error: { code: status, message, type } };
}

/**
 * A router tells whether each model is loaded and what it takes as input, while a single server
 * tells the context length. Only an explicit `loaded: false` counts as unloaded. `entry` is spread
 * last, so a script can override any field.
 */
function listed(models: ScriptedModel[], router: boolean) {
  return models.map((model) => ({
    id: model.id,
    object: "model",
    owned_by: "llamacpp",
    ...(router
      ? {
          status: { value: model.loaded === false ? "unloaded" : "loaded" },
          architecture: { input_modalities: model.vision ? ["text", "image"] : ["text"] },
        }
      : { meta: { n_ctx_train: model.context ?? 32768 } }),
    ...model.entry,
  }));
}

/**
 * A router needs the `model` query to name a listed model exactly; otherwise the first model
 * answers whatever the query says. No match, or an empty list, ends in the 400 below.
 */
function tellProps(exchange: Exchange, { models, props, router }: ServiceOptions): void {
  const wanted = exchange.log.query.get("model");
  const model = router ? models.find((each) => each.id === wanted) : models[0];
  // `props` replaces whole top-level fields: a scripted `default_generation_settings` drops the
  // `n_ctx` made here unless it brings its own.
  if (model) exchange.json({ ...propsOf(model), ...props });
  else {
    const message = "model name is missing from the request";
    exchange.json(errorBody({ status: 400, type: "invalid_request_error", message }), 400);
  }
}

function propsOf(model: ScriptedModel) {
  const tools = model.tools ?? true;
  return {
    default_generation_settings: { n_ctx: model.context ?? 32768 },
    total_slots: 1,
    model_path: `/models/${model.id}.gguf`,
    chat_template: templateOf(model),
    chat_template_caps: { supports_tools: tools, supports_tool_calls: tools },
    modalities: { vision: model.vision ?? false, audio: false },
  };
}

/**
 * The template text shows how thinking is controlled: a list of levels gives one that reads
 * `reasoning_effort`, any other truthy value one that reads `enable_thinking`. An empty list still
 * counts as a list.
 */
function templateOf({ thinking }: ScriptedModel): string {
  if (Array.isArray(thinking)) return "{{ reasoning_effort }}{{ messages }}";
  return thinking ? "{% if enable_thinking %}<think>{% endif %}{{ messages }}" : "{{ messages }}";
}

/**
 * Counts four characters as a token, rounded up, and numbers the tokens by place: ten characters
 * give `[0, 1, 2]`, and empty text gives none.
 */
function tokensOf(text: string): number[] {
  return Array.from({ length: Math.ceil(text.length / 4) }, (_, place) => place);
}

/**
 * Cached tokens are taken out of the prompt count: input 120 with 100 cached gives `prompt_n` 20.
 * Ten milliseconds per output token agrees with the fixed rate of 100 per second.
 */
function timings({ input, output, cached }: ReplyUsage) {
  return {
    timings: {
      cache_n: cached,
      prompt_n: input - cached,
      prompt_ms: input,
      predicted_n: output,
      predicted_ms: output * 10,
      predicted_per_second: 100,
    },
  };
}
