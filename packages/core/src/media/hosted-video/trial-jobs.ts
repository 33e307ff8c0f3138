/*
 * Sets up an adapter whose requests all reach a local media server, whatever host they name. The
 * preset gives the type and the path, and the server's log shows what was sent.
 */
import { IMAGE_PROVIDER_PRESETS } from "@velmora/protocol/image-presets";
import type { MediaServer, MediaService } from "@velmora/testkit/media-server/media-server";
import { madeInstance } from "../made-media.ts";
import type { ImageAdapter, ImageAdapterDeps, ImageInstance } from "../media-adapter.ts";
import { trialMediaServer } from "../trial-media-server.ts";

export type CreateJobs = (
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  options: { readonly pollMs: number },
) => ImageAdapter;

/** For tests: a provider whose service names its own addresses for its jobs, and is asked often. */
export async function trialJobs(
  presetId: string,
  create: CreateJobs,
  service: MediaService,
  more: Partial<ImageInstance> = {},
): Promise<{ readonly adapter: ImageAdapter; readonly server: MediaServer }> {
  const preset = IMAGE_PROVIDER_PRESETS.find(({ id }) => id === presetId);
  if (!preset) throw new Error(`No preset ${presetId}`);
  const server = await trialMediaServer(service);
  // Keeps the path of the preset's address without a closing slash, so that a path of `/` adds
  // nothing.
  const baseUrl = server.url + new URL(preset.baseUrl).pathname.replace(/\/$/, "");
  // `more` comes last and can replace the preset or the key.
  const settings = { preset: presetId, apiKey: "right-key", ...more };
  const deps: ImageAdapterDeps = {
    // Some also ask another host of their service's.
    fetch: (input, init) => {
      // Only path and query are kept, so an address on the service's real host also ends up at the
      // local server.
      const { pathname, search } = new URL(input instanceof Request ? input.url : input);
      return fetch(server.url + pathname + search, init);
    },
  };
  const adapter = create(madeInstance(preset.type, baseUrl, settings), deps, { pollMs: 1 });
  return { adapter, server };
}
