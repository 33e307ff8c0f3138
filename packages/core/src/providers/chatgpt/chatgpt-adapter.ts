/*
 * Builds the adapter for a ChatGPT plan, or one that only reports itself unavailable when the
 * backend offers no sign-in. Streaming is borrowed from the OpenAI adapter, with a fetch that puts
 * the plan's credentials in. Listing and health share `readModels`, which also records the lite
 * models that the fetch asks about when it sends.
 */
import { arr, rec, str } from "../../loose-values.ts";
import { messageOf } from "../../message-of.ts";
import { requestJson } from "../http/provider-request.ts";
import type { AdapterDeps, ListedModel, ModelAdapter, ProviderInstance } from "../model-adapter.ts";
import { createOpenAIAdapter } from "../openai/openai-adapter.ts";
import { ProviderHttpError } from "../provider-errors.ts";
import { unavailableAdapter } from "../unavailable-adapter.ts";
import { unwell } from "../unwell.ts";
import type { PlanAccess } from "./chatgpt-auth.ts";
import { chatgptModels, FALLBACK_MODELS } from "./chatgpt-models.ts";
import { CHATGPT_BASE_URL, codexFetch } from "./codex-fetch.ts";

/** For the models of a ChatGPT subscription. */
export function createChatGptAdapter(instance: ProviderInstance, deps: AdapterDeps): ModelAdapter {
  return deps.chatgpt
    ? createPlanAdapter(instance, deps, deps.chatgpt)
    : unavailableAdapter(instance.type, "This backend has no way to sign in with ChatGPT.");
}

function createPlanAdapter(
  configured: ProviderInstance,
  deps: AdapterDeps,
  auth: PlanAccess,
): ModelAdapter {
  // The real token is put in with each request.
  const instance = { ...configured, baseUrl: CHATGPT_BASE_URL, apiKey: "chatgpt-session" };
  /** Models that take one tool call at a time. */
  let lite: ReadonlySet<string> = new Set();
  // The callback looks at `lite` at call time, so a later listing changes what this same fetch
  // sends. Before the first listing, every model counts as taking parallel calls.
  const fetch = codexFetch(deps.fetch, auth, (model) => !lite.has(model));

  /** Fails only when the service refuses the account. */
  const readModels = async (
    signal?: AbortSignal,
  ): Promise<{ models: ListedModel[]; areUsual: boolean }> => {
    try {
      const url = `${CHATGPT_BASE_URL}/models`;
      const answer = await requestJson({ fetch }, instance, url, { headers: {}, signal });
      const liteEntries = arr(rec(answer).models)
        .map(rec)
        .filter((entry) => entry.use_responses_lite === true);
      lite = new Set(liteEntries.flatMap(({ slug }) => str(slug) ?? []));
      const models = chatgptModels(instance, answer);
      // An answer without usable models falls through to the usual ones, just as a failed request
      // does.
      if (models.length > 0) return { models, areUsual: false };
    } catch (error) {
      if (isRefusal(error)) throw error;
    }
    // The usual slugs are wrapped in the form of the service's answer, so that one function turns
    // both into models.
    const usual = { models: FALLBACK_MODELS.map((slug) => ({ slug, visibility: "list" })) };
    return { models: chatgptModels(instance, usual, "default"), areUsual: true };
  };

  return {
    type: instance.type,
    stream: createOpenAIAdapter(instance, { ...deps, fetch }).stream,
    listModels: async (signal) => {
      try {
        return (await readModels(signal)).models;
      } catch {
        return [];
      }
    },
    health: async (signal) => {
      const start = performance.now();
      try {
        // Asked for before the models, so that a signed-out account is told in the sign-in's own
        // words.
        await auth.credentials();
        const { areUsual } = await readModels(signal);
        const latencyMs = Math.round(performance.now() - start);
        return { ok: true, latencyMs, warnings: areUsual ? [USUAL_MODELS] : [] };
      } catch (error) {
        return unwell(messageOf(error) || "Not signed in.");
      }
    },
  };
}

const USUAL_MODELS =
  "The account's model list could not be read, so the models shown are the usual ones.";

const isRefusal = (error: unknown): boolean =>
  error instanceof ProviderHttpError && error.error.code === "provider_auth";
