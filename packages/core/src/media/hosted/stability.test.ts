/*
 * Checks the Stability adapter against a played service: which route and form fields each kind of
 * request leads to, and that a filtered answer ends as a refusal.
 */
import { Stability } from "@velmora/testkit/media-server/stability";
import { expect, test } from "vitest";
import { allOf, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { trialHosted } from "./trial-hosted.ts";

const image = { bytes: new Uint8Array([1, 2]), mime: "image/png", name: "a.png" };
const references = [image];

// The last column holds the fields that follow the three shared ones, in the order they are sent.
test.each<[model: string, request: Partial<ImageRequest>, route: string, fields: string]>([
  ["stable-image-ultra", { references }, "generate/ultra", "strength image"],
  ["stable-image-core", {}, "generate/core", "aspect_ratio"],
  ["sd3.5-large", {}, "generate/sd3", "model aspect_ratio"],
  ["sd3.5-large", { references }, "generate/sd3", "model mode strength image"],
  ["sd3.5-large", { references, mask: image }, "edit/inpaint", "image mask"],
])("%s is asked as it wants: %#", async (model, request, route, fields) => {
  const { adapter, server } = await trialHosted("stability", new Stability());
  // An aspect ratio is asked for in every case, yet it appears among the fields just where no
  // picture is given, since a reference brings its own shape.
  const asked = { model, aspectRatio: "3:2", seed: 4, ...request };
  // The seed 7 is the service's answer and not the 4 that was asked for, so the event must take it
  // from the reply.
  expect(await allOf(adapter.generate(madeRequest(asked)))).toMatchObject([
    { type: "image", seed: 7 },
    { reason: "done" },
  ]);
  expect(server.log[0]?.url.pathname).toBe(`/v2beta/stable-image/${route}`);
  expect([...(server.log[0]?.form?.keys() ?? [])].join(" ")).toBe(
    `prompt seed output_format ${fields}`,
  );
});

test("a filtered picture is a refusal, even when it came", async () => {
  // The answer holds picture data as well, so this fails if the data is looked at before the
  // finish reason.
  const answers = [{ json: { image: "AQI=", finish_reason: "CONTENT_FILTERED" } }];
  const { adapter } = await trialHosted("stability", new Stability({ answers }));
  expect(await allOf(adapter.generate(madeRequest({ model: "sd3.5-large" })))).toMatchObject([
    { reason: "refused", error: { message: "Painter refused this." } },
  ]);
});
