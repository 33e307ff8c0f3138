/*
 * Connects the app to llama-server through its chat completions and its own endpoints. Listing
 * first tries the server as a router and otherwise describes its single model; on the way it
 * records how each template takes thinking. Streaming reads that record to build the extra
 * arguments, so a model that was never listed gets none. Chat itself is left to the shared
 * OpenAI-compatible stream, with a hook that explains template errors.
 */
import type { MessageError } from "@velmora/protocol/messages";
import type { Effort } from "@velmora/protocol/models";
import { arr, isRecord, num, rec, str } from "../../loose-values.ts";
import { mapAtMost } from "../../map-at-most.ts";
import { rootUrl } from "../http/api-url.ts";
import {
  bearer,
  type InterpretHealth,
  type JsonRequest,
  jsonHeaders,
  probe,
  requestJson,
} from "../http/provider-request.ts";
import { listedModel } from "../known-models/listed-model.ts";
import { DEFAULT_CONTEXT } from "../known-models/model-catalog.ts";
import { modelKinds } from "../known-models/model-kinds.ts";
import { BASIC_EFFORTS, basicEffort } from "../known-models/provider-efforts.ts";
import type {
  AdapterDeps,
  ChatRequest,
  ListedModel,
  ModelAdapter,
  ProviderInstance,
} from "../model-adapter.ts";
import {
  type ChatCompletionsConfig,
  streamChatCompletions,
} from "../openai-compatible/chat-completions.ts";
import { MODELS_FIX } from "../provider-errors.ts";
import { flattenPrompt } from "./flatten-prompt.ts";
import { type LlamaProps, parseProps, type ThinkStyle } from "./server-props.ts";

/**
 * Upper bound for the output a model is listed with; a smaller context lowers it further.
 */
const MOST_OUTPUT = 32_768;

/** Tokens that the chat template puts around each message. */
const MESSAGE_OVERHEAD = 4;

/**
 * Limits how many props requests a router gets at the same time.
 */
const PROPS_AT_ONCE = 4;

/** For llama-server, with one model or as a router of several. */
export function createLlamaCppAdapter(instance: ProviderInstance, deps: AdapterDeps): ModelAdapter {
  /** How each model's thinking is chosen, as its last listing told. */
  const thinkStyles = new Map<string, ThinkStyle>();
  const url = (path: string) => rootUrl(instance.baseUrl, path);
  const headers = () => jsonHeaders(instance, bearer(instance));
  const ask = (path: string, request: Omit<JsonRequest, "headers">) =>
    requestJson(deps, instance, url(path), { ...request, headers: headers() });

  const config: ChatCompletionsConfig = {
    instance,
    deps,
    url: url("/v1/chat/completions"),
    headers,
    ways: new Map(),
    mapHttpError: jinjaHint,
    extraBody: ({ model, effort }) => templateKwargs(thinkStyles.get(model), effort),
  };

  const listed = (id: string, props?: LlamaProps, trainedContext?: number): ListedModel => {
    // A listing without props also forgets the earlier style, so a model that has since been
    // unloaded gets no template arguments based on old knowledge.
    if (props?.think) thinkStyles.set(id, props.think);
    else thinkStyles.delete(id);
    return listedLlamaModel(instance, id, props, trainedContext);
  };

  /** Undefined when the server is no router. */
  const routerModels = async (signal?: AbortSignal): Promise<ListedModel[] | undefined> => {
    // A failure here just means that the server may be no router, and the single-model path goes
    // on. An abort is rethrown, or the listing would carry on with more requests.
    const answer = await ask("/models", { signal }).catch((failure) => {
      if (signal?.aborted) throw failure;
    });
    const entries = arr(rec(answer).data);
    // The length is checked because every() is true for an empty list, which would make a server
    // without entries look like a router with no models.
    const isRouter = entries.length > 0 && entries.every((entry) => "status" in rec(entry));
    if (!isRouter) return undefined;
    const chatting = entries.filter((entry) => modelKinds(entry).chats);
    return mapAtMost(PROPS_AT_ONCE, chatting, async (entry) => {
      const { id: given, status } = rec(entry);
      const id = str(given) ?? "model";
      // Asking for the props of another model would load it.
      if ((isRecord(status) ? status.value : status) !== "loaded") {
        const model = listed(id);
        // Without props, the router's entry is what tells whether the model takes images.
        const vision = modelKinds(entry).inputs.includes("image");
        return { ...model, capabilities: { ...model.capabilities, vision } };
      }
      // Ids may hold slashes and spaces: "maker/a b" becomes "maker%2Fa%20b".
      const path = `/props?model=${encodeURIComponent(id)}`;
      // A model whose props can't be read is still listed, with default values, so one failure
      // doesn't spoil the whole list.
      return listed(id, await ask(path, { signal }).then(parseProps, () => undefined));
    });
  };

  const onlyModel = async (signal?: AbortSignal): Promise<ListedModel> => {
    // The props must succeed, while the model list only improves the name and the context, so its
    // failure is swallowed.
    const [props, models] = await Promise.all([
      ask("/props", { signal }).then(parseProps),
      ask("/v1/models", { signal }).catch(() => undefined),
    ]);
    const entry = rec(arr(rec(models).data)[0]);
    // Splits at both kinds of slash, since the path is the server's and may come from Windows:
    // "C:\models\old.gguf" gives "old.gguf".
    const fileName = props.modelPath?.split(/[/\\]/).at(-1);
    const id = str(entry.id) || fileName || "default";
    // A training context of 0 becomes undefined; as a number it would pass the ?? further on and
    // hide the default.
    return listed(id, props, num(rec(entry.meta).n_ctx_train) || undefined);
  };

  return {
    type: instance.type,
    listModels: async (signal) => (await routerModels(signal)) ?? [await onlyModel(signal)],
    health: (signal) => probe(deps, instance, url("/health"), headers(), signal, readLoading),
    async *stream(request) {
      // Yielded before the request starts, so the caller can show that the prompt is being read
      // while no output has come yet.
      yield { type: "phase", phase: "reading" };
      yield* streamChatCompletions(config, request);
    },
    serverLimits: async (signal) => {
      // A missing or zero slot count gives no limits at all rather than a parallelism of 0.
      const slots = num(rec(await ask("/props", { signal })).total_slots);
      return slots ? { parallel: slots, modelsAtOnce: 1 } : {};
    },
    countTokens: async (request) => {
      const body = { content: flattenPrompt(request) };
      const answer = await ask("/tokenize", { method: "POST", body, signal: request.signal });
      // An estimate: the tokens of the flattened text plus a fixed share per message, so three
      // messages add 12.
      return arr(rec(answer).tokens).length + MESSAGE_OVERHEAD * request.messages.length;
    },
  };
}

function listedLlamaModel(
  instance: ProviderInstance,
  id: string,
  props?: LlamaProps,
  trainedContext?: number,
): ListedModel {
  // The context the server runs with comes before the one the model was trained for, which may be
  // larger than what the server accepts.
  const contextLength = props?.contextLength ?? trainedContext ?? DEFAULT_CONTEXT;
  return listedModel(instance, id, {
    displayName: id,
    contextLength,
    maxOutput: Math.min(contextLength, MOST_OUTPUT),
    capabilities: {
      tools: props?.tools ?? "native",
      vision: props?.vision ?? false,
      pdf: false,
      reasoning: props?.think ?? "none",
      caching: false,
    },
    source: props?.toolsDetected ? "detected" : "default",
    ...(props?.think === "effort" && { effortLevels: [...BASIC_EFFORTS] }),
  });
}

/** Chat templates choose the thinking by arguments of their own. */
function templateKwargs(
  style: ThinkStyle | undefined,
  effort: Effort | null | undefined,
): Record<string, unknown> {
  // A toggle always gets an explicit value, false included, or the template's own default would
  // decide. The undefined reasoning_effort keeps that field out of the request.
  if (style === "toggle") {
    const kwargs = { enable_thinking: Boolean(effort) };
    return { chat_template_kwargs: kwargs, reasoning_effort: undefined };
  }
  // Without a chosen effort nothing is added, and the template keeps its own default.
  if (style !== "effort" || !effort) return {};
  return { chat_template_kwargs: { reasoning_effort: basicEffort(effort) } };
}

function jinjaHint(
  status: number,
  error: MessageError,
  { tools }: ChatRequest,
): MessageError | undefined {
  // Matches on the wording as well as the status, because both codes also stand for unrelated
  // failures. A request without tools never gets this advice, and undefined leaves the ordinary
  // error in place.
  const isTemplate = (status === 400 || status === 500) && /jinja|template/i.test(error.message);
  if (!tools?.length || !isTemplate) return undefined;
  return {
    code: "llamacpp_no_jinja",
    message:
      "llama-server cannot render tool calls with its chat template. Start llama-server with --jinja (or a tool-capable --chat-template-file), or switch this model to prompted tools.",
    fix: MODELS_FIX,
    retryable: false,
  };
}

const readLoading: InterpretHealth = async (response, latencyMs) => {
  // Only 503 is read as loading; undefined hands every other answer back to the probe.
  if (response.status !== 503) return undefined;
  // The body isn't needed, and cancelling it releases the connection.
  await response.body?.cancel();
  return { ok: false, latencyMs, warnings: ["llama-server is still loading the model"] };
};
