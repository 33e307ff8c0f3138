/*
 * Serves a borrowed provider by looking up its link under the instance's id and passing questions
 * on to it. Listing, health and streaming each look the link up anew, and each has its own answer
 * for when there is none: an empty list, an unwell report or a finish event with an error. The
 * limits are fixed and need no link.
 */
import { SHARE_PARALLEL } from "../coop/sharing/share-limits.ts";
import { messageOf } from "../message-of.ts";
import { listedModel } from "./known-models/listed-model.ts";
import type { AdapterDeps, ModelAdapter, ProviderInstance, StreamEvent } from "./model-adapter.ts";
import { PROVIDERS_FIX } from "./provider-errors.ts";
import { unwell } from "./unwell.ts";

const MISSING_RECORD =
  "This shared provider’s details are missing here. Remove it and redeem a new code.";
const HEALTH_TIMEOUT_MS = 10_000;

/** For a provider that somebody else's install lends to this one. */
export function createSharedAdapter(
  instance: ProviderInstance,
  { shared, readBlob }: Pick<AdapterDeps, "shared" | "readBlob">,
): ModelAdapter {
  // Without shared, or without a link for this id, the answer is null. A lookup that fails still
  // rejects: stream turns that into an event, while listModels and health pass it on.
  const linkNow = async () => (await shared?.link(instance.id)) ?? null;
  return {
    type: "shared",
    listModels: async () => {
      const offered = (await (await linkNow())?.models()) ?? [];
      return offered.map(({ modelId, ...model }) =>
        listedModel(instance, modelId, { ...model, source: "detected" }),
      );
    },
    health: async () => {
      const link = await linkNow();
      if (!link) return unwell(MISSING_RECORD);
      const ended = () => link.terms.ended && `This share has ended: ${link.terms.ended}`;
      const endedBefore = ended();
      if (endedBefore) return unwell(endedBefore);
      const start = performance.now();
      // An empty list counts as unreachable, so a health check succeeds only when at least one
      // model is offered.
      const models = await link.models(HEALTH_TIMEOUT_MS);
      if (models.length > 0) {
        return { ok: true, latencyMs: Math.round(performance.now() - start), warnings: [] };
      }
      // The terms are read a second time, because the share may have ended during the wait for the
      // models. That reason then goes before the general one.
      return unwell(
        ended() ?? "The sharer’s Velmora is not reachable right now (it may be closed).",
      );
    },
    // The address is a placeholder, which looks like that of a local server with a single GPU.
    serverLimits: async () => ({
      parallel: SHARE_PARALLEL,
      modelsAtOnce: Number.POSITIVE_INFINITY,
    }),
    async *stream(request) {
      // Only the lookup is caught here. Its failure is told as retryable, whereas a missing record
      // is not, since trying again would not bring it back.
      const link = await linkNow().catch((error: unknown) => ({ unreadable: messageOf(error) }));
      if (!link) yield* missingRecord();
      else if ("unreadable" in link) yield unreadable(link.unreadable);
      else yield* link.stream(request, readBlob);
    },
  };
}

/** A keyring may be locked now, and open in a moment. */
const unreadable = (message: string): StreamEvent => ({
  type: "finish",
  reason: "error",
  error: { code: "provider_offline", message, retryable: true },
});

function* missingRecord(): Generator<StreamEvent, void, undefined> {
  const error = {
    code: "provider_auth",
    message: MISSING_RECORD,
    fix: PROVIDERS_FIX,
    retryable: false,
  };
  yield { type: "finish", reason: "error", error };
}
