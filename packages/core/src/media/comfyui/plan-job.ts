/*
 * Turns a request for media into a plan that a ComfyUI server can run. The model of the request
 * names either one of the instance's workflows or a model file, and that decides the path. In both
 * cases the input pictures and the mask are uploaded first, because the graph refers to them by
 * what the upload returned. A workflow then gets the request filled in, while a file goes through
 * the detection of its source, family and stack to a recipe. Sound takes a shorter path of its
 * own.
 */
import { imageSize } from "../../providers/images/image-header.ts";
import { transparentChanges } from "../masks/mask-forms.ts";
import type { ImageInstance, ImageRequest } from "../media-adapter.ts";
import { applyWorkflow, maskChannel } from "./apply-workflow.ts";
import { audioGraph } from "./audio-graph.ts";
import { audioFamily } from "./audio-models.ts";
import type { ComfyClient } from "./comfy-client.ts";
import type { ComfyPlan } from "./comfy-graph.ts";
import { sourceOf } from "./discover-models.ts";
import { detectFamily } from "./families.ts";
import { buildGraph } from "./image-graph.ts";
import { stackFor } from "./model-stack.ts";
import type { NodeInfoCache } from "./node-info-cache.ts";
import { workflowIdOf } from "./workflow-id.ts";

export interface ComfyServer {
  readonly instance: ImageInstance;
  readonly client: ComfyClient;
  readonly nodes: NodeInfoCache;
}

interface Uploads {
  readonly images: readonly string[];
  readonly mask: string | undefined;
  readonly endImage: string | undefined;
}

/** Uploads what a job needs and makes the graph for it: somebody's workflow, or a recipe. */
export async function planJob(
  server: ComfyServer,
  request: ImageRequest,
  seed: number,
): Promise<ComfyPlan> {
  const { instance } = server;
  const workflowId = workflowIdOf(request.model);
  // The workflow is looked up before the uploads, since it decides in which form the mask has to
  // be sent.
  const workflow = instance.workflows.find(({ id }) => id === workflowId);
  const uploads = await uploadInputs(
    server,
    request,
    workflow !== undefined && maskChannel(workflow) === "alpha",
  );
  if (workflow) return applyWorkflow(workflow, { request, seed, ...uploads });
  // An id without its workflow ends here, so that it is never taken for the name of a model file.
  if (workflowId !== undefined) {
    throw new Error(`${instance.name} has no workflow "${workflowId}" any more.`);
  }
  return recipe(server, request, seed, uploads);
}

async function uploadInputs(
  { client }: ComfyServer,
  { video, references, mask, signal }: ImageRequest,
  isMaskTransparent: boolean,
): Promise<Uploads> {
  const frames = video?.firstFrame ? [video.firstFrame] : [];
  // For a video only its frames count, and the references are left aside. Without a first frame
  // the list is empty.
  const inputs = video ? frames : references;
  // The results keep the order of the inputs, whichever upload ends first. One failure fails the
  // whole job.
  const images = await Promise.all(inputs.map((image) => client.upload(image, signal)));
  const endImage = video?.lastFrame && (await client.upload(video.lastFrame, signal));
  // Recipes expect white where the picture changes, so only workflows that read the alpha channel
  // get the converted mask.
  const marked = mask && isMaskTransparent ? await transparentChanges(mask) : mask;
  return { images, endImage, mask: marked && (await client.upload(marked, signal)) };
}

async function recipe(
  { instance, nodes }: ComfyServer,
  request: ImageRequest,
  seed: number,
  { images, mask }: Uploads,
): Promise<ComfyPlan> {
  const { model: file, references, audio, signal } = request;
  const info = await nodes.get(signal);
  if (audio) {
    const family = audioFamily(file);
    if (!family) throw new Error(`${instance.name} can't make sound with ${file}.`);
    return audioGraph(file, family, request, seed, info);
  }
  const source = sourceOf(file, info);
  const family = source && detectFamily(file, source);
  // Each step passes on the undefined of the one before, so a single check covers a missing file,
  // an unknown family and missing parts.
  const stack = family && stackFor(family.id, file, source, info);
  if (!stack) {
    // The remembered node info may itself be out of date, so it is dropped before the job fails.
    nodes.forget();
    throw new Error(`${instance.name} can't run ${file} any more. Refresh it in Settings.`);
  }
  // Only the first reference sets the shape. Without one the size stays undefined, and `editSize`
  // keeps to the size asked for.
  const [first] = references;
  const inputSize = first && imageSize(first.bytes);
  const model = { file, source, family, stack };
  return buildGraph({ ...model, request, seed, images, info, mask, inputSize });
}
