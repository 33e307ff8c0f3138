/*
 * Checks how `readWorkflow` takes in a workflow from plain text, from the text chunks of a PNG and
 * from the page's own format, and with which words it refuses the rest. The first two need no
 * server, so those tests call it directly. Pages go through `fromPage`, which lets a client ask a
 * trial server about the node classes. The page tests share one table of links, and the expected
 * graph depends on its numbers and those of the nodes.
 */
import { crc32 } from "node:zlib";
import { madePng } from "@velmora/testkit/media-server/made-png";
import { expect, test } from "vitest";
import { ComfyClient } from "./comfy-client.ts";
import { graphOf, textToImage } from "./made-workflows.ts";
import { readNodeInfo } from "./node-info-cache.ts";
import { readWorkflow } from "./read-workflow.ts";
import { trialComfy } from "./trial-comfy.ts";

const apiText = JSON.stringify(textToImage);

/** A picture that holds texts, as ComfyUI writes it. */
function pngWith(texts: Readonly<Record<string, string>>): string {
  const chunks = Object.entries(texts).map(([keyword, text]) => {
    // The type stands with the data because the checksum covers both. The length counts the data
    // alone, hence the 4 taken off below: "title", a zero byte and "Fog" make 13 bytes with the
    // type, and 9 is written.
    const data = Buffer.from(`tEXt${keyword}\0${text}`, "latin1");
    const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
    length.writeUInt32BE(data.length - 4);
    sum.writeUInt32BE(crc32(data));
    return Buffer.concat([length, data, sum]);
  });
  const png = madePng(1, 1);
  // The signature takes 8 bytes and the header chunk 25, which are 13 of data and 12 around them.
  // The texts go in right behind, before the picture's data.
  const headerEnd = 33;
  return Buffer.concat([png.subarray(0, headerEnd), ...chunks, png.subarray(headerEnd)]).toString(
    "base64",
  );
}

test("a graph is read from a text or a picture, and always gets the same id", async () => {
  const fromText = await readWorkflow({ text: apiText });
  expect(fromText).toMatchObject({ name: "photo_xl workflow", graph: textToImage });
  expect(fromText.id).toMatch(/^wf-[0-9a-f]{12}$/);
  // The "{}" under `workflow` would be refused, so this passes only if `prompt` is preferred.
  // Equality includes the id, which therefore can't depend on where the graph came from.
  const pngBase64 = pngWith({ workflow: "{}", prompt: apiText });
  expect(await readWorkflow({ pngBase64 })).toEqual(fromText);
});

/**
 * Two empty lists are enough to be taken for a page. Without a way to ask a server, it is refused
 * before its nodes matter.
 */
const page = JSON.stringify({ nodes: [], links: [] });

// 262,144 spaces are exactly the limit and fail only as JSON. With "é" at the end the text has as
// many characters but one byte more, as that letter takes two, so the size is what refuses it. An
// empty text still counts as a text and not as a missing source.
test.each<[source: Parameters<typeof readWorkflow>[0], refusal: string]>([
  [{}, "Choose a workflow file, or a PNG that ComfyUI made."],
  [{ text: "" }, "That isn't valid JSON."],
  [{ text: "[1]" }, "That isn't valid JSON."],
  [{ text: " ".repeat(262_144) }, "That isn't valid JSON."],
  [{ text: `${" ".repeat(262_143)}é` }, "That workflow is larger than 256 KB."],
  [{ text: "{}" }, "That isn't a ComfyUI workflow in API format."],
  [
    { text: '{"1":{"class_type":"A","inputs":[]}}' },
    "That isn't a ComfyUI workflow in API format.",
  ],
  [{ text: page }, "This workflow is in the format ComfyUI's page saves. In ComfyUI, turn on"],
  [{ pngBase64: pngWith({ workflow: page }) }, "This workflow is in the format"],
  [{ pngBase64: pngWith({ title: "Fog" }) }, "This PNG holds no ComfyUI workflow."],
  [{ pngBase64: "R0lGODlh" }, "That file isn't a PNG."],
  [{ text: '{"1":{"class_type":"SaveImage","inputs":{}}}' }, "This workflow has no SaveImage"],
])("what can't be read is refused with a reason: %#", async (source, refusal) => {
  // The expected words need only be part of the message, so a row may give just its beginning.
  await expect(readWorkflow(source)).rejects.toThrow(refusal);
});

/**
 * The same order in which the page's lists are read: the link's own id, the node it leaves and the
 * output there.
 */
type Link = readonly [id: number, from: number, slot: number];

/** A node as the page saves it; its outputs matter only where it is bypassed. */
const node = (
  id: number,
  type: string,
  widgets_values: unknown,
  inputs: Readonly<Record<string, number>> = {},
  more: object = {},
) => ({
  ...{ id, type, widgets_values, mode: 0, ...more },
  inputs: Object.entries(inputs).map(([name, link]) => ({ name, link })),
});

const LINKS: readonly Link[] = [
  [1, 4, 0],
  [2, 4, 1],
  [3, 4, 2],
  [4, 6, 0],
  [5, 11, 0],
  [6, 5, 0],
  [7, 3, 0],
  [8, 8, 0],
  [9, 12, 0],
  [10, 7, 0],
];
/**
 * In order: seed, what happens to the seed after a run, steps, cfg, sampler, scheduler and
 * denoise. The second exists only on the page and must not shift the others.
 */
const SAMPLING = [1, "randomize", 20, 6, "euler", "simple", 1];

/**
 * Each special case is here once. The negative prompt reaches node 7 through the reroute: link 5
 * comes from node 11, whose input is link 10 from node 7. The text of node 7 comes from the
 * primitive instead of "typed over". The two nodes of class Unknown do no harm, one being muted
 * and the other bypassed with nothing behind it.
 */
const pageNodes = (sampling: unknown = SAMPLING) => [
  node(4, "CheckpointLoaderSimple", ["photo_xl.safetensors"]),
  node(5, "EmptyLatentImage", [832, 1216, 1]),
  node(6, "CLIPTextEncode", ["Fog"], { clip: 2 }),
  node(7, "CLIPTextEncode", ["typed over"], { clip: 2, text: 9 }),
  node(11, "Reroute", undefined, { "": 10 }),
  node(12, "PrimitiveNode", ["blurry", "fixed"]),
  node(3, "KSampler", sampling, { model: 1, positive: 4, negative: 5, latent_image: 6 }),
  node(8, "VAEDecode", undefined, { samples: 7, vae: 3 }),
  node(9, "SaveImage", ["art"], { images: 8 }),
  node(13, "Note", ["Mine"]),
  node(14, "Unknown", [], {}, { mode: 2 }),
  node(15, "Unknown", [], {}, { mode: 4, outputs: [{ links: null }] }),
];

async function fromPage(nodes: readonly object[], more: object = {}) {
  const { server } = await trialComfy();
  const instance = { name: "Painter", baseUrl: server.url, headers: {} };
  const client = new ComfyClient(
    { ...instance, id: "p", type: "comfyui", models: [], workflows: [] },
    { fetch },
  );
  // `more` comes last, so a case can add fields to the page, such as definitions of subgraphs.
  const text = JSON.stringify({ nodes, links: LINKS, ...more });
  return readWorkflow({ text }, (classes) => readNodeInfo(client, classes));
}

test("the page's own format becomes the same graph, by what the server tells of its nodes", async () => {
  const { graph, map } = await fromPage(pageNodes());
  expect(graph).toEqual(
    graphOf(
      "3 KSampler seed=1 steps=20 cfg=6 sampler_name=euler scheduler=simple denoise=1 model=@4 positive=@6 negative=@7 latent_image=@5",
      "4 CheckpointLoaderSimple ckpt_name=photo_xl.safetensors",
      "5 EmptyLatentImage width=832 height=1216 batch_size=1",
      "6 CLIPTextEncode text=Fog clip=@4.1",
      "7 CLIPTextEncode text=blurry clip=@4.1",
      "8 VAEDecode samples=@3 vae=@4.2",
      "9 SaveImage filename_prefix=art images=@8",
    ),
  );
  expect(map.output).toBe("9");
  // The same settings without "randomize" are six values instead of seven, and must give the same
  // graph.
  const plain = SAMPLING.filter((value) => value !== "randomize");
  expect((await fromPage(pageNodes(plain))).graph).toEqual(graph);
});

// The first three rows have one setting too many, none at all, and an object in place of the list.
// Link 99 isn't in the table. Subgraphs are noticed both by a node's type and by the page's
// definitions, even if there are no nodes.
test.each<[nodes: readonly object[], refusal: string, more?: object]>([
  [pageNodes([...SAMPLING, 1]), "Velmora can't read the KSampler node's settings reliably."],
  [pageNodes([]), "Velmora can't read the KSampler node's settings reliably."],
  [pageNodes({ seed: 1 }), "Velmora can't read the KSampler node's settings reliably."],
  [
    [node(1, "Blur", [], {}, { mode: 4, outputs: [{ links: [8] }] })],
    "This workflow has a bypassed Blur node that others depend on.",
  ],
  [[node(1, "Blur", [])], "This server has no Blur node, which this workflow needs."],
  [[node(1, "SaveImage", ["a"], { images: 99 })], "A link into the SaveImage node leads nowhere."],
  [[node(1, "6f0b2c1a-77aa-4c1e", [])], "This workflow uses subgraphs"],
  [[], "This workflow uses subgraphs", { definitions: { subgraphs: [{}] } }],
])("a page that can't be converted is refused with a reason: %#", async (nodes, refusal, more) => {
  await expect(fromPage(nodes, more)).rejects.toThrow(refusal);
});
