/*
 * Sets up a sound provider over a played service, for the tests of the single services. The
 * options go to the service and the instance to the adapter. The helpers it returns run whole jobs
 * and give back plain values to compare: the events, the request that was sent, or the models by
 * id.
 */
import {
  SoundService,
  type SoundServiceOptions,
} from "@velmora/testkit/media-server/sound-service";
import { SOUND_SERVICES } from "@velmora/testkit/media-server/sound-services";
import { trialHosted } from "../hosted/trial-hosted.ts";
import { allOf, madeRequest } from "../made-media.ts";
import type { AudioJob, ImageInstance, ImageRequest } from "../media-adapter.ts";

export type SoundPreset = keyof typeof SOUND_SERVICES;

interface Trial extends SoundServiceOptions {
  readonly instance?: Partial<ImageInstance>;
}

/** For tests: a provider that makes sounds, over its played service. */
export async function trialSounds(preset: SoundPreset, { instance, ...options }: Trial = {}) {
  const service = new SoundService(SOUND_SERVICES[preset], options);
  const { adapter, server } = await trialHosted(preset, service, instance);
  // Each call runs one job to its end and collects its events; the prompt is "Hello" unless the
  // request brings another.
  const events = (audio: AudioJob, more: Partial<ImageRequest> = {}) =>
    allOf(adapter.generate(madeRequest({ prompt: "Hello", audio, ...more })));
  return {
    adapter,
    server,
    events,
    /** What the service is asked for a job that it does. */
    sent: async (audio: AudioJob, more?: Partial<ImageRequest>) => {
      // The job has to end before the log is read, and the last entry is then its request. If it
      // ended badly, this throws with the last event as text, so that a test shows the reason and
      // not just a missing request.
      const end = (await events(audio, more)).at(-1);
      const { url, json, headers } = server.log.at(-1) ?? {};
      if (end?.type !== "finish" || end.reason !== "done") throw new Error(JSON.stringify(end));
      return { path: url && url.pathname + url.search, json, headers };
    },
    /** The models as people see them, by their ids. */
    models: async () => {
      // The audio capabilities are spread into the record, so a test can name voices or kinds
      // directly.
      const listed = await adapter.listModels();
      return Object.fromEntries(
        listed.map(({ modelId, displayName, source, capabilities }) => [
          modelId,
          { displayName, source, ...capabilities.audio },
        ]),
      );
    },
  };
}
