/*
 * Checks the adapter for a provider that somebody else shares, against a fake link in place of the
 * sharer's side. `linked` builds both, so that a test can call the adapter and then see what
 * reached the link. The first test covers a working share, the second an ended one, one without
 * models and one whose link isn't found.
 */
import { expect, test, vi } from "vitest";
import type { BorrowedProvider, OfferedModel } from "./model-adapter.ts";
import { createSharedAdapter } from "./shared-adapter.ts";
import { chatRequest, eventsOf, provider, trialDeps } from "./trial-provider.ts";

const instance = provider("shared", "velmora-share://relay");
const model: OfferedModel = {
  modelId: "their/model",
  displayName: "Theirs",
  contextLength: 9000,
  maxOutput: 900,
  capabilities: { tools: "native", vision: true, pdf: false, reasoning: "effort", caching: true },
  tier: "full",
  effortLevels: ["low"],
};

/**
 * The link is given out for the id "p" alone. With `ended` left undefined the share still holds.
 */
function linked(models: OfferedModel[], ended?: string) {
  const link = {
    terms: { ended },
    models: vi.fn(async () => models),
    stream: vi.fn<BorrowedProvider["stream"]>(async function* () {
      yield { type: "finish", reason: "end" };
    }),
  };
  const adapter = createSharedAdapter(instance, {
    ...trialDeps,
    shared: { link: async (id) => (id === "p" ? link : null) },
  });
  return { link, adapter };
}

test("the sharer's models are listed under this provider, and run there", async () => {
  const { adapter, link } = linked([model]);
  expect(await adapter.listModels()).toEqual([
    { ...model, ref: "p/their/model", providerId: "p", source: "detected" },
  ]);
  expect(await adapter.health()).toMatchObject({ ok: true, latencyMs: expect.any(Number) });

  const request = chatRequest();
  expect(await eventsOf(adapter.stream(request))).toHaveLength(1);
  // The request goes on as it is, along with the means to read its blobs.
  expect(link.stream).toHaveBeenCalledExactlyOnceWith(request, trialDeps.readBlob);
});

test("says why a share doesn't work", async () => {
  const ended = linked([model], "no longer shared");
  const error = "This share has ended: no longer shared";
  expect(await ended.adapter.health()).toMatchObject({ ok: false, latencyMs: null, error });
  // The terms are looked at first: an ended share isn't asked for its models.
  expect(ended.link.models).not.toHaveBeenCalled();

  // An empty list of models is taken to mean that the sharer can't be reached.
  const away = await linked([]).adapter.health();
  expect(away.error).toMatch(/^The sharer’s Velmora is not reachable right now/);

  const lost = createSharedAdapter(instance, {
    ...trialDeps,
    shared: { link: async () => null },
  });
  const message = expect.stringMatching(/details are missing here/);
  expect(await lost.listModels()).toEqual([]);
  expect(await lost.health()).toMatchObject({ ok: false, error: message });
  // A missing link doesn't make the stream throw: the reader gets a single `finish` event that
  // carries the error.
  expect(await eventsOf(lost.stream(chatRequest()))).toEqual([
    {
      type: "finish",
      reason: "error",
      error: { code: "provider_auth", message, fix: "settings/providers", retryable: false },
    },
  ]);
});
