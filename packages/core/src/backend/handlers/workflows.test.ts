import { ComfyUi } from "@velmora/testkit/media-server/comfyui";
import { expect, test } from "vitest";
import { textToImage } from "../../media/comfyui/made-workflows.ts";
import { EVERYTHING } from "../../media/comfyui/trial-comfy.ts";
import { trialMediaServer } from "../../media/trial-media-server.ts";
import { trialBackend } from "./trial-backend.ts";

test("an admin imports a workflow, which is a model from then on", async () => {
  // The server has the file at its top.
  const text = JSON.stringify(textToImage).replace("models/", "");
  const script = { choices: EVERYTHING, workflows: { "art.json": text } };
  const comfy = await trialMediaServer(new ComfyUi(script));
  const { person } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const draft = { id: "comfy", type: "comfyui", name: "Comfy", baseUrl: comfy.url } as const;
  await root.call("imageProviders.save", draft);

  const [file] = await root.call("imageProviders.savedWorkflows", { id: "comfy" });
  const workflow = await root.call("imageProviders.parseWorkflow", {
    providerId: "comfy",
    saved: file?.path,
  });
  expect(await root.call("imageProviders.parseWorkflow", { text })).toEqual(workflow);

  await root.call("imageProviders.save", { ...draft, workflows: [workflow] });
  const modelId = `workflow:${workflow.id}`;
  const models = await root.call("imageModels.list", {});
  expect(models.find((model) => model.modelId === modelId)).toMatchObject({
    displayName: "photo_xl workflow",
    capabilities: { family: "workflow", tunable: true },
  });
  const saved = { ...draft, workflows: [workflow] };
  expect(await root.call("imageProviders.tryImage", { draft: saved, modelId })).toMatchObject({
    mime: "image/png",
  });
});
