/*
 * Sets up the registry of media providers and connects it to the people who need to hear of its
 * changes. Building creates the registry with its network access, its ties to the text providers
 * and, on a web server, access to media servers on people's own computers. Wiring then subscribes
 * to its events: provider states go to admins, shared models to everyone's model broadcast, and
 * personal models to their owner.
 */
import { plainHttpFetch } from "../../http/plain-http-fetch.ts";
import { createImageAdapter } from "../../media/dialects.ts";
import {
  ImageProviderRegistry,
  type TextProviders,
} from "../../media/registry/image-provider-registry.ts";
import type { PersonalMediaAccess } from "../../media/registry/personal-media-servers.ts";
import { openSocket } from "../../media/requests/open-socket.ts";
import { PersonalServerRepo } from "../../providers/registry/personal-server-repo.ts";
import { deviceFetch } from "../../workspaces/devices/device-fetch.ts";
import { deviceSocket } from "../../workspaces/devices/device-web-socket.ts";
import type { Area } from "../area.ts";
import { isAdmin, isOf } from "../clients/connection.ts";
import { mediaHandlers } from "../handlers/media.ts";
import type { Services } from "../services.ts";

export interface MediaServices {
  readonly media: ImageProviderRegistry;
}

/** As long as a whole job may take: a server may say nothing until a clip is done. */
const IDLE_MS = 60 * 60_000;

export const media: Area = { build, wire, handlers: [mediaHandlers] };

function build(services: Services): MediaServices {
  const { platform, database, settings, secrets, inspector, providers, chatGpt } = services;
  const { env, surface } = platform;
  // Silence of up to 60 * 60,000 ms = 3,600,000 ms, one hour, is tolerated. This fetch is used
  // only when the platform brings none; a platform's fetch keeps its own limits.
  const patientFetch = plainHttpFetch(fetch, { idleMs: IDLE_MS, encryptedToo: true });
  return {
    media: new ImageProviderRegistry({
      database,
      settings,
      secrets,
      env,
      createAdapter: createImageAdapter,
      adapterDeps: {
        fetch: inspector.wrap(platform.fetch ?? patientFetch),
        socket: openSocket,
        chatgpt: chatGpt,
      },
      scheduler: providers.scheduler,
      text: textProviders(services),
      // The import waits for the first workflow, so a backend that never reads one doesn't load
      // the module at startup.
      readWorkflow: async (source) => {
        const { readWorkflow } = await import("../../media/comfyui/read-workflow.ts");
        return readWorkflow(source);
      },
      personal: surface === "web" ? personalAccess(services) : undefined,
    }),
  };
}

/**
 * Kept apart from build because it needs the registry that build returns, along with the
 * broadcasts.
 */
function wire({ media, broadcasts, modelBroadcasts }: Services): void {
  media.onStatus((list) => broadcasts.emitWhere(isAdmin, "imageProviders.changed", list));
  media.onModels(() => modelBroadcasts.sendImageModels());
  // Filtered by user, since one person's own models are no concern of the others.
  media.onPersonalModels((userId) => modelBroadcasts.sendImageModels(isOf(userId)));
}

/**
 * Lets media providers share the queue, GPU and key of a text provider with the same id. The
 * functions ask at the moment of the call, so providers added or removed later are seen.
 */
function textProviders({ providers, personalProviders, settings }: Services): TextProviders {
  return {
    queue: (id) => providers.queueOf(id),
    free: (id, signal) => providers.freeGpu(id, signal),
    key: (id) => providers.rawKey(id),
    // Looks in the effective settings, so this covers configured providers; personal ones are
    // found by the next function.
    has: (id) => settings.effective.providers.some((provider) => provider.id === id),
    personal: (id) => personalProviders.get(id) !== undefined,
  };
}

/** On a server, people may use the media servers of their own computers. */
function personalAccess({ database, deviceLinks }: Services): PersonalMediaAccess {
  // The table name keeps these servers apart from the personal text providers, which use the same
  // repository class with another table.
  return {
    repo: new PersonalServerRepo(database, "personal_image_providers"),
    // Arguments pass through unchanged, and deviceLinks decides whether the person's computer
    // lends that address. The fetch and socket below go over the same links.
    lends: (...provider) => deviceLinks.lendsAddress(...provider),
    fetch: (...provider) => deviceFetch(deviceLinks, ...provider),
    socket: (...provider) => deviceSocket(deviceLinks, ...provider),
  };
}
