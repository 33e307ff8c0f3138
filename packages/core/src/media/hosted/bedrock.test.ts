/*
 * Runs the Bedrock adapter against a simulated service and checks both sides of each job: the
 * events that come out and the requests that server.log recorded. The cases cover signing, the
 * switch to the inpainting model, pictures that the service filtered out, and an address that
 * names no region.
 */
import { Bedrock } from "@velmora/testkit/media-server/bedrock";
import { expect, test } from "vitest";
import { allOf, madeRequest } from "../made-media.ts";
import { trialHosted } from "./trial-hosted.ts";

const image = { bytes: new Uint8Array([1, 2]), mime: "image/png", name: "a.png" };
const model = "stability.sd3-5-large-v1:0";

test("an access key signs requests, and its session stays secret", async () => {
  // The service quotes the token in its own error text, so this shows that the token is masked in
  // what the user reads, while the request's header still carries it in full.
  const message = "You should have signed x-amz-security-token:session-token";
  const service = new Bedrock({ answers: [{ status: 403, json: { message } }] });
  // The colons split this into access key, secret and session token. The third part is what brings
  // x-amz-security-token into the signed headers.
  const apiKey = "AKIDEXAMPLE:secret:session-token";
  const { adapter, server } = await trialHosted("bedrock", service, { apiKey });
  const end = await allOf(adapter.generate(madeRequest({ model, references: [image] })));
  expect(end).toMatchObject([
    { error: { code: "provider_auth", message: expect.stringContaining("token:***") } },
  ]);
  const [asked] = server.log;
  expect(asked?.headers.get("authorization")).toMatch(
    /^AWS4-HMAC-SHA256 Credential=AKIDEXAMPLE\/\d{8}\/us-west-2\/bedrock\/aws4_request, SignedHeaders=content-type;host;x-amz-date;x-amz-security-token, /,
  );
  expect(asked?.headers.get("x-amz-security-token")).toBe("session-token");
  // The bytes 1 and 2 are "AQI=" in base64. A picture without a mask is sent as image-to-image,
  // which is the case that has a strength.
  expect(asked?.json).toEqual({
    prompt: "A lighthouse",
    output_format: "png",
    mode: "image-to-image",
    image: "AQI=",
    strength: 0.7,
  });
});

test("a masked picture goes to the model that paints into one", async () => {
  const { adapter, server } = await trialHosted("bedrock", new Bedrock());
  await allOf(adapter.generate(madeRequest({ model, references: [image], mask: image })));
  // The request names another model, but the mask overrides it. The colon in the model's id shows
  // up as %3A because the id is encoded for the path.
  expect(server.log[0]?.url.pathname).toBe(
    "/model/us.stability.stable-image-inpaint-v1%3A0/invoke",
  );
  expect(server.log[0]?.json).not.toHaveProperty("strength");
});

test("pictures that were filtered out don't count", async () => {
  const filtered = "Filter reason: prompt";
  const images = ["AQI=", "AwQ="];
  // The three calls of make below meet these answers in this order.
  const answers = [
    { json: { images, seeds: [1, 2], finish_reasons: [filtered, null] } },
    { json: { images: ["AQI="], finish_reasons: [filtered] } },
    { json: { finish_reasons: ["Inference error"] } },
  ];
  const { adapter } = await trialHosted("bedrock", new Bedrock({ answers }));
  const make = () => allOf(adapter.generate(madeRequest({ model })));
  // The first picture has a reason against it and is skipped. The second, "AwQ=", holds the bytes
  // 3 and 4 and must keep seed 2, the one at its own position.
  expect(await make()).toEqual([
    { type: "image", bytes: new Uint8Array([3, 4]), seed: 2 },
    { type: "finish", reason: "done" },
  ]);
  expect(await make()).toMatchObject([
    { error: { message: "Painter refused this: Filter reason: prompt" } },
  ]);
  expect(await make()).toMatchObject([
    { error: { message: "Painter sent no image: Inference error", retryable: true } },
  ]);
});

test("an address without a region is told of before anything is sent", async () => {
  const baseUrl = "https://bedrock.example";
  const { adapter, server } = await trialHosted("bedrock", new Bedrock(), { baseUrl });
  const example = "should look like https://bedrock-runtime.us-west-2.amazonaws.com.";
  expect(await adapter.health()).toMatchObject({ ok: false, error: `The address ${example}` });
  expect(await allOf(adapter.generate(madeRequest()))).toMatchObject([
    {
      error: {
        message: `${baseUrl} doesn't say which AWS region to use. It ${example}`,
        retryable: false,
      },
    },
  ]);
  // Neither the health check nor the job may have reached the server.
  expect(server.log).toEqual([]);
});
