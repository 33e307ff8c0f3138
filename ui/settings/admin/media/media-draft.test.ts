/*
 * Tests the draft functions and the neighbour lookups as plain functions, on presets and on
 * configs parsed by their schemas. The tests follow a stored provider into a draft and back out as
 * backend input, then a new provider's id through naming and renaming. The rest cover the faults
 * particular to Azure and which text providers are offered for keys and GPUs.
 */
import { type ImageProviderPreset, imagePreset } from "@velmora/protocol/image-presets";
import { ImageProviderConfig } from "@velmora/protocol/images";
import { ProviderConfig } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import {
  mediaDraftFromConfig,
  mediaProviderInput,
  newMediaDraft,
  renameMediaDraft,
  validateMediaDraft,
} from "./media-draft.ts";
import { gpuPartners, keySharingProviders } from "./media-neighbours.ts";

const preset = (id: string) => imagePreset(id) as ImageProviderPreset;
/**
 * The taken "comfyui" is what makes a new draft of that preset get the suffix "-2".
 */
const adding = { taken: new Set(["comfyui"]), editing: false, hasStoredKey: false };

test("an edited provider keeps what its form doesn't show, and its key", () => {
  const stored = ImageProviderConfig.parse({
    ...{ id: "painter", name: "Painter", type: "openai-images", preset: "openai" },
    ...{ baseUrl: "https://api.openai.com", apiKey: "a reference", headers: { "X-Team": "art" } },
    ...{ enabled: false, models: ["gpt-image-2"], parallelRequests: 3 },
  });
  // A draft made from a config has `idEdited` set, so this rename leaves the id at "painter".
  const draft = renameMediaDraft(mediaDraftFromConfig(stored), "Artist", adding.taken);
  // The key is left out of the expected input because a draft never carries the stored one, and
  // without a new key the input has no `apiKey` at all.
  const { apiKey, ...rest } = stored;
  expect(mediaProviderInput(draft)).toEqual({ ...rest, name: "Artist" });
  expect(validateMediaDraft(draft, { ...adding, editing: true, hasStoredKey: true })).toEqual({});
  expect(validateMediaDraft(draft, { ...adding, editing: true })).toEqual({
    apiKey: "OpenAI needs an API key.",
  });
});

test("a new provider's id follows its name past those that are taken", () => {
  const draft = newMediaDraft(preset("comfyui"), adding.taken);
  expect(draft.id).toBe("comfyui-2");
  expect(renameMediaDraft(draft, "Café GPU", adding.taken).id).toBe("cafe-gpu");
});

test("Azure needs the name of a resource and of what is deployed there", () => {
  for (const id of ["azure", "azure-speech"]) {
    // With a key filled in, only the address and the missing deployments are left as faults.
    const draft = { ...newMediaDraft(preset(id), adding.taken), apiKey: "key" };
    expect(Object.keys(validateMediaDraft(draft, adding))).toEqual(["baseUrl", "models"]);
  }
});

test("keys and GPUs are shared only with who can have the same", () => {
  const provider = (id: string, type: string, baseUrl: string, apiKey?: string) =>
    ProviderConfig.parse({ id, name: id, type, baseUrl, apiKey });
  const providers = [
    provider("router", "openai-compatible", "https://openrouter.ai/api/v1", "key"),
    provider("attic", "openai-compatible", "http://10.0.0.7:1234/v1", "key"),
    provider("here", "ollama", "http://localhost:11434"),
    provider("gpt", "openai", "https://proxy.example", "key"),
    provider("lent", "shared", "velmora-share://relay"),
  ];
  const ids = (list: readonly { id: string }[]) => list.map(({ id }) => id);
  expect(ids(gpuPartners("http://127.0.0.1:8188", providers))).toEqual(["here", "attic"]);
  // "router" and "attic" have the same type and both hold a key, so it is the host that tells them
  // apart.
  expect(ids(keySharingProviders(preset("openrouter"), providers))).toEqual(["router"]);
  // For the type "openai" the address isn't compared, so a provider behind a proxy still counts.
  expect(ids(keySharingProviders(preset("openai"), providers))).toEqual(["gpt"]);
  expect(ids(keySharingProviders(preset("fal"), providers))).toEqual([]);
});
