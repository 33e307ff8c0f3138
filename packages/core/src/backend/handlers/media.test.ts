import type { ImageModelInfo } from "@velmora/protocol/images";
import { expect, test, vi } from "vitest";
import { trialBackend } from "./trial-backend.ts";

test("people see the media models that aren't hidden, and admins what they try out", async () => {
  const { person, services } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const ada = await person("ada");
  const capabilities: ImageModelInfo["capabilities"] = {
    family: "sd",
    promptStyle: "natural",
    negativePrompt: false,
    sizes: { kind: "fixed", list: [{ width: 8, height: 8 }] },
    maxCount: 1,
    edit: false,
    mask: false,
    maxReferences: 0,
    transparent: false,
    seed: false,
    previews: false,
    tunable: false,
  };
  const model = (modelId: string, hidden: boolean): ImageModelInfo => ({
    ref: `p/${modelId}`,
    providerId: "p",
    modelId,
    displayName: modelId,
    capabilities,
    source: "default",
    hidden,
    favorite: false,
    order: 0,
  });
  services.media.listModels = async () => [model("open", false), model("secret", true)];
  expect(await root.call("imageModels.list", {})).toHaveLength(2);
  expect(await ada.call("imageModels.list", {})).toMatchObject([{ modelId: "open" }]);

  const { sha256: blob } = await services.blobs.put(Buffer.from("picture"), "image/png");
  const made = { blob, mime: "image/png", width: 8, height: 8, durationMs: 5 };
  services.mediaTrials.tryImage = async () => made;
  const draft = { id: "p", type: "comfyui", name: "P", baseUrl: "http://127.0.0.1:1" } as const;
  expect(await root.call("imageProviders.tryImage", { draft })).toEqual(made);
  const canRead = async (window: typeof root) =>
    services.blobAccess.canRead((await window.call("account.get", {})).id, blob);
  expect([await canRead(root), await canRead(ada)]).toEqual([true, false]);

  const list = vi.spyOn(services.mediaLibrary, "list");
  await ada.call("generatedImages.list", { kind: "video" });
  expect(list.mock.calls[0]?.[1]).toEqual({ kind: "video", limit: 60 });
  const refusal = { data: { code: "workflow_refused" } };
  await expect(root.call("imageProviders.parseWorkflow", { text: "{" })).rejects.toMatchObject(
    refusal,
  );
});
