/*
 * Connects the chat core to an Ollama server: it lists models, checks health and streams replies.
 * A chat goes through the guard into `run`, which looks up the model, builds messages and body,
 * posts them and turns the answer's lines into events. All lookups share one `OllamaServer`, so
 * what listing learned about a model is at hand when a chat starts. Models whose tools the server
 * refused are remembered as long as the adapter lives, and their requests with tools take the
 * prompted way.
 */
import { readJson } from "../../http/read-capped.ts";
import { rec, str } from "../../loose-values.ts";
import { guardStream } from "../guard-stream.ts";
import { parseNDJSON } from "../http/json-lines-reader.ts";
import { type InterpretHealth, postStream, probe } from "../http/provider-request.ts";
import type {
  AdapterDeps,
  ChatRequest,
  ModelAdapter,
  ProviderInstance,
  StreamEvent,
} from "../model-adapter.ts";
import { withPromptedTools } from "../tool-calls/prompted-tools.ts";
import { chats, listedOllamaModel } from "./listed-ollama-model.ts";
import { ollamaBody } from "./ollama-body.ts";
import { toOllamaMessages } from "./ollama-messages.ts";
import { OllamaReply } from "./ollama-reply.ts";
import { OllamaServer } from "./ollama-server.ts";

/** The server can't make the model keep to the form of these tools. */
const NO_GRAMMAR = /failed to parse grammar|failed to initialize samplers/i;

export function createOllamaAdapter(instance: ProviderInstance, deps: AdapterDeps): ModelAdapter {
  const server = new OllamaServer(instance, deps);
  /** Models whose tools are described in the prompt from now on. */
  const promptedModels = new Set<string>();

  async function* run(request: ChatRequest): AsyncGenerator<StreamEvent, void, undefined> {
    const { model, signal } = request;
    // Only requests that carry tools take this way; without them even a remembered model is asked
    // directly.
    if (request.tools?.length && promptedModels.has(model)) {
      yield* prompted.stream(request);
      return;
    }
    const info = await server.show(model, signal);
    const messages = await toOllamaMessages(request, info?.replay, deps.readBlob);
    const body = ollamaBody(request, messages, info);
    // Asked just before the post, since it tells whether the model is loaded at that moment. A
    // failed or late answer only means that no phase is reported.
    const phase = await server.phaseOf(model, signal);
    if (phase) yield { type: "phase", phase };

    const url = server.url("/api/chat");
    const response = await postStream(deps, instance, url, server.headers(), body, signal);
    if (response.ok) {
      const reply = new OllamaReply(instance);
      for await (const line of parseNDJSON(response.body, signal)) {
        for (const event of reply.read(rec(line))) yield event;
      }
    } else if (body.tools && NO_GRAMMAR.test(response.error.message)) {
      // At most a phase has been yielded so far, so the same request can start over.
      promptedModels.add(model);
      yield* prompted.stream(request);
    } else {
      yield { type: "finish", reason: "error", error: response.error };
    }
  }

  const adapter: ModelAdapter = {
    type: instance.type,
    listModels: async (signal) => {
      const tags = await server.tags(signal);
      const names = tags.map(({ name }) => name);
      const infos = await server.showAll(names, signal);
      // Infos are paired with tags by position; an empty array drops a model that can't chat.
      return tags.flatMap((tag, place) => {
        const info = infos[place] ?? null;
        return chats(info) ? listedOllamaModel(instance, tag, info) : [];
      });
    },
    refreshModel: async (modelId, signal) => {
      // Must come before `show`, which would otherwise give the kept answer.
      server.forget(modelId);
      const tag = (await server.tags(signal)).find(({ name }) => name === modelId);
      if (!tag) return null;
      const info = await server.show(modelId, signal);
      return chats(info) ? listedOllamaModel(instance, tag, info) : null;
    },
    modelsStamp: async (signal) => {
      const tags = await server.tags(signal);
      // Sorted, so that a mere change in the server's order leaves the stamp as it was.
      return tags
        .map(({ stamp }) => stamp)
        .sort()
        .join("\n");
    },
    health: (signal) =>
      probe(deps, instance, server.url("/api/version"), server.headers(), signal, readVersion),
    stream: (request) => guardStream(request, instance, () => run(request)),
  };
  // Refers back to the adapter whose `run` uses it; that works because `run` reads it only once a
  // reply is streamed.
  const prompted = withPromptedTools(adapter);
  return adapter;
}

const readVersion: InterpretHealth = async (response, latencyMs) => {
  if (!response.ok) return undefined;
  // A body that isn't JSON still counts as healthy; the result just lacks a version.
  const answer: unknown = await readJson(response).catch(() => undefined);
  const version = str(rec(answer).version);
  return { ok: true, latencyMs, warnings: [], ...(version && { version }) };
};
