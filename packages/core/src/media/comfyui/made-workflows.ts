/** For tests: workflows as people bring them. */
import type { ComfyGraph } from "./comfy-graph.ts";

/** Nodes from lines such as "5 KSampler seed=1 model=@4 text=Fog": "@4" or "@4.1" links to a node. */
export function graphOf(...lines: readonly string[]): ComfyGraph {
  return Object.fromEntries(
    lines.map((line) => {
      // Spaces separate the inputs, so a value can't contain one.
      const [id = "", class_type, ...inputs] = line.split(" ");
      return [id, { class_type, inputs: Object.fromEntries(inputs.map(readInput)) }];
    }),
  );
}

function readInput(input: string): [name: string, value: unknown] {
  const [name = "", value = ""] = input.split("=");
  const [, node, slot = "0"] = /^@(\w+)(?:\.(\d))?$/.exec(value) ?? [];
  if (node) return [name, [node, Number(slot)]];
  // An empty value stays a text, because Number("") would make it 0.
  return [name, Number.isNaN(Number(value)) || value === "" ? value : Number(value)];
}

/**
 * The checkpoint, node 4, feeds the sampler from slot 0, both text nodes from slot 1 and the
 * decoder from slot 2.
 */
export const textToImage = graphOf(
  "4 CheckpointLoaderSimple ckpt_name=models/photo_xl.safetensors",
  "5 EmptyLatentImage width=832 height=1216 batch_size=1",
  "6 CLIPTextEncode text=Fog clip=@4.1",
  "7 CLIPTextEncode text=blurry clip=@4.1",
  "3 KSampler seed=1 steps=20 cfg=6 sampler_name=euler scheduler=simple denoise=1 model=@4 positive=@6 negative=@7 latent_image=@5",
  "8 VAEDecode samples=@3 vae=@4.2",
  "9 SaveImage filename_prefix=art images=@8",
);
