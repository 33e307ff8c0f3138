import { conversation, MistralImages } from "@velmora/testkit/media-server/mistral-images";
import { expect, test } from "vitest";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { createMistralImages } from "./mistral-images.ts";

async function trial(options: ConstructorParameters<typeof MistralImages>[0]) {
  const server = await trialMediaServer(new MistralImages(options));
  const instance = madeInstance("mistral-images", server.url, { apiKey: "right-key" });
  const adapter = createMistralImages(instance, { fetch }, { downloadRetryMs: 1 });
  const make = (more: Partial<ImageRequest> = {}) => allOf(adapter.generate(madeRequest(more)));
  return { server, make };
}

test("the model is told the shape in words, and isn't forced where that can't be", async () => {
  const { server, make } = await trial({ forcesTools: false });
  expect(await make({ aspectRatio: "21:9" })).toMatchObject([
    { type: "usage", input: 120, output: 40 },
    { type: "image", mime: "image/png" },
    { reason: "done" },
  ]);
  const [forced, free] = server.log;
  const inputs = "A lighthouse\n\nAspect ratio: 21:9 (landscape)";
  expect(forced?.json).toMatchObject({ inputs, completion_args: { tool_choice: "any" } });
  expect(free?.json).toMatchObject({ inputs });
  expect(free?.json).not.toHaveProperty("completion_args");
});

test("a busy file store is asked three times, and one lost picture doesn't lose the next", async () => {
  const answers = [{ json: conversation(["a"]) }, { json: conversation(["b", "c"]) }];
  const { server, make } = await trial({ answers, files: [503, 503, "no picture", 503, 429, 500] });
  expect((await make()).slice(1)).toMatchObject([
    {
      error: { message: "Painter sent no image: the file it made isn't an image Velmora can show" },
    },
  ]);
  const message = "Painter made the image, but downloading it failed (500): Try later";
  expect((await make()).slice(1)).toMatchObject([
    { type: "image" },
    { reason: "error", error: { message, retryable: false } },
  ]);
  expect(server.log.filter(({ method }) => method === "GET")).toHaveLength(7);
});

test.each([
  [conversation([], "I can’t create that."), "Painter refused this: I can’t create that."],
  [conversation([], "Which colour?"), "Painter sent no image: Which colour?"],
  [conversation([]), "Painter sent no image: its image tool ran and returned no file"],
  [{}, "Painter sent no image: its chat model answered without calling the image tool"],
])("%# a conversation without a picture", async (json, message) => {
  const { make } = await trial({ answers: [{ json }] });
  expect((await make()).at(-1)).toMatchObject({ error: { message } });
});
