/*
 * Streams chats with the models of a Copilot subscription by picking an endpoint for the request
 * and passing it on to the OpenAI or the chat-completions code. A request for the auto model first
 * gets a concrete model from `AutoRoutes`; another model goes straight to the endpoint lookup.
 * Both lookups lean on `known`, the last model list that was read, which is filled on demand or by
 * `listModels`. The requests go through one signing fetch, so no header built here carries the
 * credentials.
 */
import { messageOf } from "../../message-of.ts";
import { guardStream } from "../guard-stream.ts";
import { jsonHeaders, probe, requestJson } from "../http/provider-request.ts";
import { imagesOf } from "../images/message-images.ts";
import type {
  AdapterDeps,
  ChatRequest,
  ModelAdapter,
  ProviderInstance,
  StreamEvent,
} from "../model-adapter.ts";
import { createOpenAIAdapter } from "../openai/openai-adapter.ts";
import { streamChatCompletions } from "../openai-compatible/chat-completions.ts";
import type { KnownWays } from "../openai-compatible/model-ways.ts";
import { ProviderHttpError } from "../provider-errors.ts";
import { unavailableAdapter } from "../unavailable-adapter.ts";
import { unwell } from "../unwell.ts";
import { AutoRoutes } from "./auto-routes.ts";
import type { CopilotAccess } from "./copilot-auth.ts";
import { copilotFetch } from "./copilot-fetch.ts";
import { AUTO_MODEL, type CopilotModels, copilotModels, type Endpoint } from "./copilot-models.ts";
import { COPILOT_BASE_URL } from "./github-sign-in.ts";
import { Interactions } from "./interactions.ts";

const MODELS_URL = `${COPILOT_BASE_URL}/models`;
const AUTO_URL = `${COPILOT_BASE_URL}/auto`;
const CHAT_URL = `${COPILOT_BASE_URL}/chat/completions`;

type Events = AsyncIterable<StreamEvent>;

/** For the models of a GitHub Copilot subscription. */
export function createCopilotAdapter(instance: ProviderInstance, deps: AdapterDeps): ModelAdapter {
  return deps.copilot
    ? createPlanAdapter(instance, deps, deps.copilot)
    : unavailableAdapter(instance.type, "GitHub Copilot is not available on this backend.");
}

function createPlanAdapter(
  { id, type, name, headers }: ProviderInstance,
  { fetch: inner, readBlob }: AdapterDeps,
  auth: CopilotAccess,
): ModelAdapter {
  const instance: ProviderInstance = { id, type, name, headers, baseUrl: COPILOT_BASE_URL };
  const deps = { fetch: copilotFetch(inner, auth), readBlob };
  // One map for the adapter's whole life, handed to each chat-completions request instead of being
  // made anew.
  const ways: KnownWays = new Map();
  const interactions = new Interactions();
  // Set only after a read has succeeded, so a failed refresh leaves the earlier list in use.
  let known: CopilotModels | undefined;

  const readModels = async (signal?: AbortSignal): Promise<CopilotModels> => {
    const options = { headers: jsonHeaders(instance), signal };
    known = copilotModels(instance, await requestJson(deps, instance, MODELS_URL, options));
    return known;
  };
  // For callers that can do without the list: they go on with a default. `listModels` uses
  // `readModels` itself, as it has to report the error.
  const tryToReadModels = (signal?: AbortSignal) => readModels(signal).catch(() => undefined);

  const endpointOf = async (model: string, signal: AbortSignal): Promise<Endpoint | undefined> => {
    // A model that the list doesn't name causes a new read on each request for it, which is how
    // one added later is found.
    if (!known?.endpoints.has(model)) await tryToReadModels(signal);
    return known?.endpoints.get(model);
  };

  const routes = new AutoRoutes({
    ask: (body, signal) =>
      requestJson(deps, instance, AUTO_URL, {
        method: "POST",
        headers: jsonHeaders(instance),
        body,
        signal,
      }),
    fallback: async () => known?.fallback ?? (await tryToReadModels())?.fallback,
    now: Date.now,
  });

  const streamFrom = (endpoint: Endpoint, request: ChatRequest, more = {}): Events => {
    // Later spreads win, so the headers of the request replace those configured on the instance,
    // and `more` replaces both.
    const own = {
      ...instance.headers,
      ...requestHeaders(request),
      "x-interaction-id": interactions.of(request.queue?.owner),
      ...more,
    };
    const signed = { ...instance, headers: own };
    // The headers are part of the instance and differ by request, so this adapter can't be built
    // once and shared.
    if (endpoint === "responses") return createOpenAIAdapter(signed, deps).stream(request);
    const headers = () => jsonHeaders(signed);
    const config = { instance: signed, deps, url: CHAT_URL, headers, ways, extraBody };
    return streamChatCompletions(config, request);
  };

  async function* run(request: ChatRequest): Events {
    const { signal } = request;
    if (request.model !== AUTO_MODEL) {
      yield* streamFrom((await endpointOf(request.model, signal)) ?? "chat", request);
      return;
    }
    // The list's endpoint comes first, then the one the route names, then chat. A model missing
    // from the list but routed with "responses" thus still goes to responses.
    const { model, token, endpoint } = await routes.find(request);
    const routed = { ...request, model, effort: null };
    const session = token === undefined ? {} : { "copilot-session-token": token };
    yield* streamFrom((await endpointOf(model, signal)) ?? endpoint ?? "chat", routed, session);
  }

  return {
    type,
    listModels: async (signal) => {
      try {
        return [...(await readModels(signal)).models];
      } catch (error) {
        // A refused sign-in means no models rather than a failure; other errors reach the caller.
        if (error instanceof ProviderHttpError && error.error.code === "provider_auth") return [];
        throw error;
      }
    },
    health: async (signal) => {
      try {
        // Asked before the probe, so that a missing sign-in is reported in its own words.
        await auth.credentials();
      } catch (error) {
        return unwell(messageOf(error) || "Not signed in.");
      }
      return probe(deps, instance, MODELS_URL, jsonHeaders(instance), signal);
    },
    stream: (request) => guardStream(request, instance, () => withClassified(run(request))),
  };
}

/** OpenAI's models know the limit of their output under another name. */
function extraBody({ model, maxOutputTokens }: ChatRequest): Record<string, unknown> {
  // Matches `gpt-4o` and `o3-mini`, but not a name that has these further inside.
  if (!/^(?:gpt-|o\d)/.test(model)) return {};
  return { max_tokens: undefined, max_completion_tokens: maxOutputTokens };
}

/** The service's own refusal says more than the exception that carried it. */
async function* withClassified(events: Events): Events {
  try {
    yield* events;
  } catch (error) {
    // Events already passed on stay valid, and the finish event follows them. Other errors are
    // left to `guardStream`.
    if (!(error instanceof ProviderHttpError)) throw error;
    yield { type: "finish", reason: "error", error: error.error };
  }
}

/** Copilot counts the person's own turns, and not what an agent asks on its way. */
function requestHeaders({ messages, queue }: ChatRequest): Record<string, string> {
  const last = messages.at(-1);
  // A message holding a tool result has the user's role too, yet counts as the agent's. Without a
  // queue the priority defaults to foreground, but the missing owner still makes it "agent".
  const isOwnTurn =
    (queue?.priority ?? "foreground") === "foreground" &&
    queue?.owner !== undefined &&
    last?.role === "user" &&
    !last.parts.some(({ type }) => type === "tool_result");
  return {
    "openai-intent": "conversation-edits",
    "x-initiator": isOwnTurn ? "user" : "agent",
    ...(imagesOf(messages).length > 0 && { "copilot-vision-request": "true" }),
  };
}
