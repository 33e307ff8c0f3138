/*
 * Runs the same two tests against each preset in SOUND_SERVICES, so a new entry there is covered
 * without a line here. The first follows one good speech job and then the health check and the
 * model list. The second plays bad answers in a fixed order and checks the event that each
 * becomes.
 */
import { ImageCapabilities } from "@velmora/protocol/images";
import { SOUND_SERVICES } from "@velmora/testkit/media-server/sound-services";
import { describe, expect, test } from "vitest";
import type { AudioJob } from "../media-adapter.ts";
import { type SoundPreset, trialSounds } from "./trial-sounds.ts";

const speech: AudioJob = { kind: "speech", voice: "v1" };

describe.each(Object.keys(SOUND_SERVICES) as SoundPreset[])("%s", (preset) => {
  test("speaks, and tells what it has", async () => {
    const { adapter, events } = await trialSounds(preset, { instance: { models: ["own-tts"] } });
    expect((await events(speech)).map(({ type }) => type)).toEqual(["audio", "finish"]);
    expect(await adapter.health()).toMatchObject({ ok: true });
    const models = await adapter.listModels();
    expect(models.length).toBeGreaterThan(0);
    for (const { capabilities } of models) {
      expect(ImageCapabilities.parse(capabilities)).toMatchObject({ output: "audio" });
    }
  });

  test("tells why it doesn't speak", async () => {
    const message = "The text was flagged by moderation.";
    // The played service gives these out in order, one for each job, so the order of the
    // expectations below has to match. The last one succeeds but holds no sound.
    const answers = [
      { status: 422, json: { message } },
      { status: 503, json: { message: "Overloaded" } },
      { json: {} },
    ];
    const { events } = await trialSounds(preset, { answers });
    expect(await events(speech)).toMatchObject([
      { reason: "refused", error: { message: `Painter refused this: ${message}` } },
    ]);
    expect(await events(speech)).toMatchObject([
      { reason: "error", error: { code: "provider_busy", retryable: true } },
    ]);
    expect(await events(speech)).toMatchObject([
      { error: { message: "Painter sent no image: its answer had no sound" } },
    ]);
    // An abort is no error: the job ends with a single finish event and nothing is thrown.
    expect(await events(speech, { signal: AbortSignal.abort() })).toEqual([
      { type: "finish", reason: "aborted" },
    ]);
    const stranger = await trialSounds(preset, { apiKey: "other" });
    expect(await stranger.events(speech)).toMatchObject([{ error: { code: "provider_auth" } }]);
    // With a wrong key a job fails everywhere, but the health check of azure-speech still passes,
    // so health alone doesn't prove its key.
    expect(await stranger.adapter.health()).toMatchObject({ ok: preset === "azure-speech" });
  });
});
