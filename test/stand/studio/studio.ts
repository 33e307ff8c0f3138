/*
 * Starts three media servers, for pictures, clips and sounds, and saves each as a provider through
 * the admin's window. The returned object stays connected to them: its `painter` is the one that
 * serves the pictures, and its `soundMs` is looked up at each request for a sound. Closing it
 * closes all three servers.
 */
import { setTimeout as sleep } from "node:timers/promises";
import {
  type MediaServer,
  type MediaService,
  startMediaServer,
} from "@velmora/testkit/media-server/media-server";
import { OpenRouterVideo } from "@velmora/testkit/media-server/openrouter-video";
import { SoundService } from "@velmora/testkit/media-server/sound-service";
import { SOUND_SERVICES } from "@velmora/testkit/media-server/sound-services";
import type { Window } from "../open-window.ts";
import { drawnClip } from "./drawn-clip.ts";
import { Painter } from "./painter.ts";
import { playedTune } from "./played-tune.ts";

export interface Studio {
  readonly painter: Painter;
  /** How long the making of a sound takes. */
  soundMs: number;
  close(): Promise<void>;
}

const apiKey = "right-key";

/** Servers that make pictures, clips and sounds, set up in the settings. */
export async function openStudio(admin: Window): Promise<Studio> {
  const painter = new Painter();
  const studio: Studio = {
    painter,
    soundMs: 0,
    // `servers` is declared further down, which works because the studio is handed out only after
    // they have started.
    close: async () => {
      await Promise.all(servers.map((server) => server.close()));
    },
  };
  const speaker = new SoundService(
    {
      ...SOUND_SERVICES.elevenlabs,
      sound: () => new Response(playedTune(), { headers: { "content-type": "audio/wav" } }),
    },
    {
      routes: {
        "GET /v1/models": [{ model_id: "eleven_v3", name: "Eleven v3" }],
        "GET /v2/voices": { voices: [{ voice_id: "v1", name: "Aria" }], has_more: false },
      },
    },
  );
  const filmer = new OpenRouterVideo({ clip: await drawnClip("A boat leaves the harbour") });
  const player: MediaService = {
    answer: async (request) => {
      // Only POST requests are delayed, so the lists of models and voices come at once. Reading
      // the field here lets a change of `soundMs` count from the next request on.
      if (request.method === "POST") await sleep(studio.soundMs);
      return speaker.answer(request);
    },
  };
  // `Promise.all` keeps the order of its input, whichever server starts first, and the names on
  // the next line depend on that order.
  const servers = await Promise.all([painter, filmer, player].map(startMediaServer));
  const [paints, films, speaks] = servers as [MediaServer, MediaServer, MediaServer];
  await admin.call("imageProviders.save", {
    ...{ id: "paint", type: "a1111", name: "Painter", baseUrl: paints.url },
  });
  await admin.call("imageProviders.save", {
    ...{ id: "film", type: "openrouter-video", name: "Filmer", baseUrl: `${films.url}/api` },
    apiKey,
  });
  await admin.call("imageProviders.save", {
    ...{ id: "sound", type: "elevenlabs", preset: "elevenlabs", name: "Speaker" },
    ...{ baseUrl: speaks.url, apiKey },
  });
  return studio;
}
