import type { Message } from "@velmora/protocol/messages";
import { PEER_SELF } from "@velmora/protocol/rpc/peer-contract";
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
  { shared }: Pick<AdapterDeps, "shared">,
): ModelAdapter {
  const linkNow = () => shared?.link(instance.id) ?? null;
  return {
    type: "shared",
    listModels: async () => {
      const offered = (await linkNow()?.models()) ?? [];
      return offered.map(({ modelId, ...model }) =>
        listedModel(instance, modelId, { ...model, source: "detected" }),
      );
    },
    health: async () => {
      const link = linkNow();
      if (!link) return unwell(MISSING_RECORD);
      const ended = () => link.terms.ended && `This share has ended: ${link.terms.ended}`;
      const endedBefore = ended();
      if (endedBefore) return unwell(endedBefore);
      const start = performance.now();
      const models = await link.models(HEALTH_TIMEOUT_MS);
      if (models.length > 0) {
        return { ok: true, latencyMs: Math.round(performance.now() - start), warnings: [] };
      }
      return unwell(
        ended() ?? "The sharer’s Velmora is not reachable right now (it may be closed).",
      );
    },
    stream: (request) => {
      const link = linkNow();
      return link
        ? link.stream({ ...request, messages: request.messages.map(withOwnThinking) })
        : missingRecord();
    },
  };
}

async function* missingRecord(): AsyncGenerator<StreamEvent, void, undefined> {
  const error = {
    code: "provider_auth",
    message: MISSING_RECORD,
    fix: PROVIDERS_FIX,
    retryable: false,
  };
  yield { type: "finish", reason: "error", error };
}

/** The service behind the share wants its thinking back, and knows it by its own type alone. */
function withOwnThinking(message: Message): Message {
  const isOwn = (part: Message["parts"][number]) =>
    part.type === "thinking" && part.provider === "shared";
  if (!message.parts.some(isOwn)) return message;
  const parts = message.parts.map((part) =>
    isOwn(part) ? { ...part, provider: PEER_SELF } : part,
  );
  return { ...message, parts };
}
