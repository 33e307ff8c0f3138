/*
 * Runs image-provider tools from a chat message to the stored result, with scripted servers in
 * place of the video, speech and chat services. The studio helper sets up the servers, providers,
 * a price and a subscribed session; results then sends a message, waits for the turn to end and
 * collects the tool results. One test follows a clip and a spoken line through the model's answer,
 * progress events, gallery and usage table. The other stops a clip midway and checks that nothing
 * more is asked of the service or kept.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { mp4File } from "@velmora/testkit/media-files";
import type { MediaServer } from "@velmora/testkit/media-server/media-server";
import {
  OpenRouterVideo,
  type OpenRouterVideoOptions,
} from "@velmora/testkit/media-server/openrouter-video";
import { SoundService } from "@velmora/testkit/media-server/sound-service";
import { SOUND_SERVICES } from "@velmora/testkit/media-server/sound-services";
import type { Rule } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { DIALECTS } from "../../media/dialects.ts";
import { createOpenRouterVideo } from "../../media/hosted-video/openrouter-video.ts";
import type { ImageAdapterDeps, ImageInstance } from "../../media/media-adapter.ts";
import { trialMediaServer } from "../../media/trial-media-server.ts";
import { trialServer } from "../../providers/trial-server.ts";
import { trialBackend } from "./trial-backend.ts";

const speech = new SoundService(
  {
    ...SOUND_SERVICES["openrouter-speech"],
    // 32,000 bytes at 16,000 samples a second, with two bytes a sample, make the 1 second that the
    // test expects.
    sound: () =>
      new Response(new Uint8Array(32_000), { headers: { "content-type": "audio/pcm;rate=16000" } }),
  },
  {
    routes: {
      "GET /v1/models": { data: [{ id: "voice", supported_voices: [{ id: "v1", name: "Aria" }] }] },
    },
  },
);

/** A backend whose providers make clips and speech, and a model that follows these rules. */
async function studio(jobs: OpenRouterVideoOptions, rules: readonly Rule[]) {
  // This changes the shared table in place, so it has to happen before the provider is saved and
  // used. Polling each millisecond keeps the tests from waiting at the usual pace.
  Object.assign(DIALECTS, {
    "openrouter-video": async () => (instance: ImageInstance, deps: ImageAdapterDeps) =>
      createOpenRouterVideo(instance, deps, { pollMs: 1 }),
  });
  const films = await trialMediaServer(new OpenRouterVideo(jobs));
  const speaker = await trialMediaServer(speech);
  // The catch-all "Done." comes after the test's own rules, and ends the turn once the tool
  // results have gone back to the model.
  const chat = await trialServer({
    // Its name gets it every field of a tool.
    models: [{ id: "grok-4" }],
    rules: [...rules, { reply: [{ text: "Done." }] }],
  });
  const { person, services } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const text = { id: "local", type: "openai-compatible", name: "Ours" } as const;
  await root.call("providers.save", { ...text, baseUrl: chat.url("openai-compatible") });
  const clips = { id: "studio", type: "openrouter-video", name: "Studio" } as const;
  const sounds = { id: "voices", type: "openai-speech", name: "Voices" } as const;
  const accessTo = ({ url }: MediaServer) => ({ baseUrl: `${url}/api`, apiKey: "right-key" });
  await root.call("imageProviders.save", { ...clips, ...accessTo(films) });
  const preset = "openrouter-speech";
  await root.call("imageProviders.save", { ...sounds, preset, ...accessTo(speaker) });
  // At 15 dollars per million characters, the five of "Hello" cost 5 × 15 / 1,000,000 = 0.000075,
  // the costUsd expected in the gallery.
  await root.call("settings.set", {
    path: ["imagePricing", "voices/voice"],
    value: { perMillionChars: 15 },
  });
  // Nothing here answers a permission question, so the mode has to let the tools run without one.
  const session = { mode: "chat", model: "local/grok-4", permissionMode: "auto" } as const;
  const { id: sessionId } = await root.call("sessions.create", session);
  // Listening begins before the subscription, so that no event falls between the two.
  const events = root.hear("session.event");
  await root.call("sessions.subscribe", { id: sessionId });
  return { root, chat, films, services, sessionId, events };
}

type Studio = Awaited<ReturnType<typeof studio>>;

/** What the tools answered to a message, once the reply has ended. */
async function results({ root, services, sessionId }: Studio, text: string) {
  await root.call("chat.send", { sessionId, parts: [{ type: "text", text }] });
  // This counts the turns of the whole backend, not of one session, which is enough because a test
  // runs a single conversation.
  while (services.chat.activity().turns > 0) await sleep(10);
  const { messages } = await root.call("sessions.subscribe", { id: sessionId });
  return messages.flatMap(({ parts }) => parts.filter((part) => part.type === "tool_result"));
}

test("a model makes a clip and lets it speak, and what the files tell is kept", async () => {
  // The file's own length is 7.96 seconds. The model is told a rounded 8, while the gallery and
  // the usage table keep 7.96.
  const clip = mp4File({ seconds: 7.96, video: { width: 854, height: 480, fps: 24 } });
  const calls = [
    { call: "GenerateVideo", args: { prompt: "Waves!", seconds: 30, resolution: "480p" } },
    { call: "GenerateAudio", args: { kind: "speech", text: "Hello", voice: "aria" } },
  ];
  // The call asks for 30 seconds, but the model offers 4 or 8, so 8 is used and the answer ends
  // with a line that says so.
  const trial = await studio(
    { clip: new Uint8Array(clip), looks: [{ json: { status: "pending" } }] },
    [{ match: { last: "Film" }, reply: calls }],
  );
  const answers = await results(trial, "Film");
  const said = answers.map(({ content }) => content.map((part) => "text" in part && part.text));
  expect(said).toEqual([
    [
      expect.stringMatching(
        /^Generated a video with Film \(8 s, 854×480, 24 fps, silent, made in 1 s\): vid_\w{8}\. It's on screen for the person: .* You can't watch it\.\nThis model makes 4, 8 seconds, so the clip is 8 seconds\.$/,
      ),
    ],
    [
      expect.stringMatching(
        /^Generated speech with voice \(voice Aria, 1 s, made in 1 s\): aud_\w{8}\. It's on screen for the person to play: /,
      ),
    ],
  ]);
  const { root, chat, services, events } = trial;
  // The whole request bodies are searched as text, so the notes on models and voices are found
  // wherever they stand in a request.
  const note = JSON.stringify(chat.asked.map(({ body }) => body));
  expect(note).toContain(
    "- studio/maker/film (Film): 4, 8 seconds, usually 8; 480p/720p; 16:9 or 9:16;",
  );
  expect(note).toContain("voices: v1 (Aria)");
  const progress = events.flatMap(({ event }) =>
    event.type === "tool_progress" ? event.progress : [],
  );
  expect(progress).toContainEqual(
    expect.objectContaining({ phase: "queued", ahead: 0, kind: "video", width: 1778, seconds: 8 }),
  );
  // Both tools are called in one reply and may finish in either order, hence the sort.
  expect(progress.flatMap(({ images = [] }) => images.map(({ kind }) => kind)).sort()).toEqual([
    "audio",
    "video",
  ]);

  const { items } = await root.call("generatedImages.list", {});
  // Sorting by mime puts audio/wav before video/mp4, whatever order the gallery gives.
  expect(items.toSorted((a, b) => a.mime.localeCompare(b.mime))).toMatchObject([
    { kind: "audio", mime: "audio/wav", seconds: 1, voice: "Aria", costUsd: 0.000075 },
    { kind: "video", mime: "video/mp4", seconds: 7.96, fps: 24, audio: false, costUsd: 0.4 },
  ]);
  const used = services.database.get(
    `SELECT sum(videos) AS videos, sum(video_seconds) AS filmed, sum(audios) AS audios,
      sum(audio_chars) AS chars FROM usage_events WHERE provider_id IN ('studio', 'voices')`,
  );
  expect(used).toEqual({ videos: 1, filmed: 7.96, audios: 1, chars: 5 });
});

test("a clip stops when the person does, and leaves room for another", async () => {
  // With a look each millisecond, 10,000 unfinished answers last far longer than the test needs,
  // so only the stop can end the clip.
  const looks = Array(10_000).fill({ json: { status: "in_progress" } });
  const trial = await studio({ looks }, [
    { match: { last: "Film" }, reply: [{ call: "GenerateVideo", args: { prompt: "Waves" } }] },
  ]);
  const { root, films, sessionId } = trial;
  // Not awaited yet: the turn has to be running when chat.stop is called.
  const done = results(trial, "Film");
  await expect.poll(() => films.log.length).toBeGreaterThan(3);
  await root.call("chat.stop", { sessionId });
  expect(await done).toMatchObject([{ isError: true }]);
  const asked = films.log.length;
  // 50 ms would be time for many more looks at this pace, so an unchanged log shows that the
  // polling has ended.
  await sleep(50);
  expect(films.log).toHaveLength(asked);
  expect((await root.call("generatedImages.list", {})).items).toEqual([]);
});
