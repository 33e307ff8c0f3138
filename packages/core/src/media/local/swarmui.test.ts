/*
 * Tests the SwarmUI adapter from the outside, against a scripted server that is reached over real
 * HTTP and sockets. Each test starts its own server through painter, lets the adapter work, and
 * compares the events it gives with what the server has logged. The scripts decide which messages
 * a socket sends, how many times a session is forgotten, and which models and parameters are
 * listed.
 */
import { madePng } from "@velmora/testkit/media-server/made-png";
import { SWARM_IMAGE, SwarmUi, type SwarmUiOptions } from "@velmora/testkit/media-server/swarmui";
import { expect, test } from "vitest";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import type { ImageInstance, ImageRequest, VideoJob } from "../media-adapter.ts";
import { openSocket } from "../requests/open-socket.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { createSwarmUi } from "./swarmui.ts";

/**
 * The options script the server, and "more" changes the provider, for example with a key that
 * keeps it off the socket. The routes are the logged paths without "/API/", in the order of the
 * requests.
 */
async function painter(options?: SwarmUiOptions, more: Partial<ImageInstance> = {}) {
  const swarm = new SwarmUi(options);
  const server = await trialMediaServer(swarm);
  const instance = madeInstance("swarmui", server.url, more);
  const adapter = createSwarmUi(instance, { fetch, socket: openSocket });
  const paint = (request: Partial<ImageRequest> = {}) =>
    allOf(adapter.generate(madeRequest({ model: "m", ...request })));
  const routes = () => server.log.map(({ url }) => url.pathname.replace("/API/", ""));
  return { adapter, swarm, server, paint, routes };
}

/**
 * The bytes are what the adapter should hand over for a fetched picture, and the base64 text is
 * the same picture inside a data URL.
 */
const bytes = new Uint8Array(madePng(8, 8));
const png = Buffer.from(bytes).toString("base64");
const done = { type: "finish", reason: "done" };

test("a job is followed over a socket", async () => {
  // The batch index is given as a text in one message and as a number in others, since both must
  // be read alike.
  const progress = (batch_index: number | string, overall_percent: number, more: object = {}) => ({
    gen_progress: { batch_index, overall_percent, ...more },
  });
  const metadata = JSON.stringify({ sui_image_params: { seed: 7 } });
  // The order matters. Two waiting messages in a row must give one "loading", the fall to 0.2 must
  // give nothing, and the third picture is discarded only after it has arrived.
  const messages = [
    { status: { loading_models: 1 } },
    { status: { waiting_backends: 1 } },
    { status: { loading_models: 0 } },
    progress("0", 0.5, { current_percent: 0.5, preview: `data:image/jpeg;base64,${png}` }),
    progress(0, 0.2),
    { image: SWARM_IMAGE, batch_index: "0", metadata },
    progress(5, 1.5),
    { image: { image: `data:image/png;base64,${png}`, batch_index: "1" } },
    { image: SWARM_IMAGE, batch_index: "2" },
    { discard_indices: [2] },
  ];
  const { paint, swarm } = await painter({ messages });
  const loras = [
    { name: "a", weight: 1 },
    { name: "b", weight: 0.5 },
  ];
  // The first progress is (0 + 0.5) / 2 = 0.25 at step 0.5 × 8 = 4. The later one has batch 5 cut
  // to 1 and 1.5 cut to 1, so (1 + 1) / 2 = 1, and without a current percentage it names no step.
  // The preview is declared as JPEG, but its bytes are PNG, and the bytes win.
  expect(await paint({ count: 2, tuning: { steps: 8 }, loras })).toEqual([
    { type: "loading" },
    { type: "progress", fraction: 0.25, step: 4, steps: 8 },
    { type: "preview", mime: "image/png", data: png },
    { type: "progress", fraction: 1 },
    { type: "image", bytes, seed: 7 },
    { type: "image", bytes },
    done,
  ]);
  // The seed is -1 because the request names none. Names and weights of the LoRAs are joined in
  // the same order.
  expect(swarm.jobs).toMatchObject([
    { session_id: "1", images: 2, seed: -1, donotsave: true, loras: "a,b", loraweights: "1,0.5" },
  ]);
});

test("a job that no socket hears is sent another way", async () => {
  // No messages are scripted, so the socket takes the job and says nothing. The picture then comes
  // from the HTTP answer.
  const silent = await painter({ images: [{ image: SWARM_IMAGE }] });
  expect(await silent.paint()).toEqual([{ type: "image", bytes }, done]);
  expect(silent.swarm.jobs).toHaveLength(1);

  // With a key, the socket isn't tried at all, so the server sees no job there.
  const locked = await painter({}, { apiKey: "right-key" });
  expect(await locked.paint()).toEqual([{ type: "image", bytes }, done]);
  expect(locked.swarm.jobs).toEqual([]);
  // Three requests carry the cookie: for the session, for the job and for the picture.
  expect(locked.server.log.map(({ headers }) => headers.get("cookie"))).toEqual(
    Array(3).fill("swarm_token=right-key"),
  );
});

test("a forgotten session is made anew, once", async () => {
  const messages = [{ image: SWARM_IMAGE }];
  // The first attempt loses its session and the second one succeeds, without a trace in the
  // events.
  const once = await painter({ forgets: 1, messages });
  expect(await once.paint()).toEqual([{ type: "image", bytes }, done]);
  // The second loss isn't tried again and becomes the error of the job.
  const twice = await painter({ forgets: 2, messages });
  expect(await twice.paint()).toMatchObject([{ error: { message: "Invalid session ID." } }]);
  const { adapter, routes } = await painter({ forgets: 1 });
  await adapter.free?.();
  await adapter.free?.();
  // The first call is refused, gets a new session and is repeated. The second call finds that
  // session still shared and needs only its own request.
  expect(routes()).toEqual([
    ...["GetNewSession", "FreeBackendMemory"],
    ...["GetNewSession", "FreeBackendMemory", "FreeBackendMemory"],
  ]);
});

// An error in a message, a job that ends without a file, and a file that can't be fetched each
// become one failure event and not an exception.
test.each<readonly [SwarmUiOptions, string]>([
  [{ messages: [{ error: "No backends" }] }, "Painter: No backends"],
  [{ messages: [{ status: {} }] }, "Painter made no image."],
  [{ messages: [{ image: "View/gone.png" }] }, "Fetching the image failed (404)."],
])("a job that ends with %j", async (options, message) => {
  const { paint } = await painter(options);
  expect(await paint()).toMatchObject([{ reason: "error", error: { message } }]);
});

test("a job is stopped at the server", async () => {
  const { paint, swarm, server } = await painter({ messages: [{ stays: true }] });
  const stop = new AbortController();
  const events = paint({ signal: stop.signal });
  // The job has to be at the server before the abort, or there would be nothing to stop.
  await expect.poll(() => swarm.jobs).toHaveLength(1);
  stop.abort();
  expect(await events).toEqual([{ type: "finish", reason: "aborted" }]);
  const stopped = { session_id: "1", other_sessions: false };
  // Polled, because the adapter doesn't wait for the request that stops the job. It names the
  // job's own session and spares the others.
  await expect.poll(() => server.log.at(-1)?.json).toEqual(stopped);
});

test("a clip is asked for in frames", async () => {
  // "wan" is listed first but makes clips, so "sdxl" is the one to start a clip from a picture.
  const files = { "Stable-Diffusion": [{ name: "wan", architecture: "wan" }, { name: "sdxl" }] };
  const params = {
    model_classes: { wan: { compat_class: "wan" } },
    model_compat_classes: { wan: { is_image2video: true } },
  };
  // The key sends the job over HTTP, where its body is found in the log by its prompt.
  const asked = async (video: VideoJob) => {
    const { paint, server } = await painter({ files, params }, { apiKey: "right-key" });
    expect((await paint({ video })).map(({ type }) => type)).toEqual(["video", "finish"]);
    return server.log.find(({ json }) => json?.prompt)?.json;
  };
  // 5 seconds at the default rate of 24 make 120 frames.
  const fromText = await asked({ seconds: 5 });
  expect(fromText).toMatchObject({ model: "m", textvideoframes: 120, videofps: 24 });
  expect(await asked({ seconds: 0.01 })).toMatchObject({ textvideoframes: 1 });
  const frame = { bytes, mime: "image/png", name: "a.png" };
  // 2 seconds at 10 frames make 20. The clip's own model moves to "videomodel".
  const fromFrame = await asked({ seconds: 2, fps: 10, firstFrame: frame, lastFrame: frame });
  const url = `data:image/png;base64,${png}`;
  expect(fromFrame).toMatchObject({
    ...{ model: "sdxl", videomodel: "m", videoframes: 20, initimagecreativity: 0 },
    ...{ initimage: url, videoendimage: url },
  });
  // This server lists no models, so none can make the first picture.
  const { paint } = await painter();
  expect(await paint({ video: { seconds: 2, firstFrame: frame } })).toMatchObject([
    { error: { message: expect.stringContaining("also needs a model for pictures") } },
  ]);
});

// Five models go in and three come out: the unsupported format and the negative embedding are left
// out. "wan" starts from text and so takes no first frame, while "ltx" starts only from a picture
// and therefore requires one.
test("models make pictures, or clips where their class does", async () => {
  const { adapter } = await painter({
    files: {
      "Stable-Diffusion": [
        {
          name: "a/dream.safetensors",
          architecture: "sdxl",
          standard_width: 768,
          standard_height: 768,
        },
        { name: "wan", title: "Wan", architecture: "wan-t2v" },
        { name: "ltx", architecture: "ltx-video" },
        { name: "old", is_supported_model_format: false },
        { name: "ugly", is_negative_embedding: true },
      ],
      LoRA: [{ name: "detail" }],
    },
    params: {
      list: [{ id: "sampler", values: ["dpmpp_2m///DPM++ 2M", "dpm++_2m_sde"] }],
      model_classes: { "wan-t2v": { compat_class: "wan" }, "ltx-video": { compat_class: "ltx" } },
      model_compat_classes: { wan: { is_text2video: true }, ltx: { is_image2video: true } },
    },
  });
  expect(await adapter.listModels()).toMatchObject([
    {
      displayName: "dream",
      capabilities: {
        sizes: { kind: "free", base: 768 },
        samplers: ["dpmpp_2m", "dpm++_2m_sde"],
        defaults: { sampler: "dpm++_2m_sde" },
        loras: ["detail"],
      },
    },
    {
      displayName: "Wan",
      capabilities: {
        output: "video",
        sizes: { kind: "free", base: 640 },
        video: { firstFrame: false, lastFrame: false, defaultSeconds: 3 },
      },
    },
    { capabilities: { video: { firstFrame: true, lastFrame: true, firstFrameRequired: true } } },
  ]);
  // The session is lost on the repeated calls too, and the list is empty instead of an error.
  expect(await (await painter({ forgets: 9 })).adapter.listModels()).toEqual([]);
});

test("health is a session", async () => {
  const { adapter, server } = await painter();
  expect(await adapter.health()).toMatchObject({ ok: true });
  // Once the server is closed, the connection is refused, which has a message of its own.
  await server.close();
  expect(await adapter.health()).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Nothing is listening at 127\.0\.0\.1:\d+\.$/),
  });
});
