/*
 * Sets up a hosted provider for a test: it finds the preset, starts a played service and makes the
 * adapter that the preset's type calls for. The adapter keeps the preset's real base URL, and the
 * fetch it is given sends each request to the played server instead. Tests then read the events
 * from the adapter and the requests from the server's log.
 */
import { IMAGE_PROVIDER_PRESETS } from "@velmora/protocol/image-presets";
import type { MediaServer, MediaService } from "@velmora/testkit/media-server/media-server";
import type { PlanAccess } from "../../providers/chatgpt/chatgpt-auth.ts";
import { createImageAdapter } from "../dialects.ts";
import { madeInstance } from "../made-media.ts";
import type { ImageAdapter, ImageInstance } from "../media-adapter.ts";
import { trialMediaServer } from "../trial-media-server.ts";

export interface TrialHosted {
  readonly adapter: ImageAdapter;
  readonly server: MediaServer;
}

/** For tests: a provider as people add it from a preset, whose service is played until the test ends. */
export async function trialHosted(
  presetId: string,
  service: MediaService,
  more: Partial<ImageInstance> = {},
): Promise<TrialHosted> {
  // Looked up before the server starts, so a misspelt id fails at once.
  const preset = IMAGE_PROVIDER_PRESETS.find(({ id }) => id === presetId);
  if (!preset) throw new Error(`No preset ${presetId}`);
  const server = await trialMediaServer(service);
  // What a test passes in more comes last and so replaces the preset id or the key.
  const settings = { preset: presetId, apiKey: "right-key", ...more };
  const adapter = await createImageAdapter(madeInstance(preset.type, preset.baseUrl, settings), {
    // Whatever host is asked, the played service answers.
    fetch: (input, init) => {
      // Path and query stay and the host is swapped, so a test can still check the route that was
      // asked. Method, headers and body are taken from init.
      const { pathname, search } = new URL(input instanceof Request ? input.url : input);
      return fetch(server.url + pathname + search, init);
    },
    chatgpt: signedIn,
  });
  return { adapter, server };
}

const signedIn: PlanAccess = {
  // The token is the same text as the API key above, so a played service can expect one key
  // however the provider signs in.
  credentials: async () => ({ accessToken: "right-key", accountId: "a", installationId: "i" }),
  observe: () => {},
};
