/*
 * Gathers what the image, video and audio services need from the rest of the backend. A shared
 * base covers storage, sessions, rights and downloads; pictures add history and a log on top, and
 * sound builds on the base directly. Each exported function then adds the recorder for its own
 * kind of usage. Most services are taken out when the dependencies are built, while settings,
 * preferences and sessions are looked up on each call.
 */
import type { UserPrefs } from "@velmora/protocol/prefs";
import type { AudioServiceDeps } from "../../media/audio/audio-service.ts";
import type { ImageServiceDeps } from "../../media/images/image-service.ts";
import type { MediaDeps, PictureDeps } from "../../media/making/maker-deps.ts";
import { fetchGuarded, type MediaKind } from "../../media/requests/fetch-guarded.ts";
import type { VideoServiceDeps } from "../../media/video/video-service.ts";
import { mediaSession } from "../chat/session-media.ts";
import type { Services } from "../services.ts";

export function imageDependencies(services: Services): ImageServiceDeps {
  return {
    ...pictureDependencies(services, "image"),
    recordUsage: services.recordMediaUsage.images,
  };
}

export function videoDependencies(services: Services): VideoServiceDeps {
  return {
    ...pictureDependencies(services, "video"),
    recordUsage: services.recordMediaUsage.videos,
  };
}

export function audioDependencies(services: Services): AudioServiceDeps {
  return {
    ...mediaDependencies(services, "sound"),
    preferred: (userId, kind) => preferredModels(services, userId)?.[kind],
    recordUsage: services.recordMediaUsage.sounds,
  };
}

function pictureDependencies(services: Services, kind: "image" | "video"): PictureDeps {
  return {
    ...mediaDependencies(services, kind),
    preferred: (userId) => preferredModels(services, userId)?.[kind],
    history: (sessionId) => services.sessions.history(sessionId),
    log: services.platform.logger.error,
  };
}

function mediaDependencies(services: Services, kind: MediaKind): MediaDeps {
  const { platform, media, blobs, files, database, settings, sessions, accounts } = services;
  // Read once, when the dependencies are built: a later change of the environment has no effect on
  // them. Any non-empty text counts as yes.
  const allowPrivate = Boolean(platform.env.VELMORA_IMAGE_DOWNLOAD_PRIVATE);
  return {
    registry: media,
    blobs,
    files,
    database,
    // A function rather than a value, so that a changed setting applies to the next job without a
    // new service.
    settings: () => settings.effective,
    session: async (id) => {
      const session = await sessions.getRow(id);
      if (!session) throw new Error(`Session ${id} not found`);
      return mediaSession(session);
    },
    // Work without a user counts as the admin's. The null check comes first, so no account is
    // looked up for it.
    isAdmin: (userId) => userId === null || accounts.get(userId).role === "admin",
    turnStart: async (sessionId) => {
      const id = await sessions.currentTurn(sessionId);
      // No current turn, or a turn whose message is gone, both give 0 instead of an error.
      return (id !== null && (await sessions.getMessage(id))?.createdAt) || 0;
    },
    // With a lent computer the request goes through its fetch and private addresses are allowed;
    // otherwise the backend's own fetch and setting decide. The kind goes along in both cases.
    download: (url, signal, computer) => {
      // What their computer may reach is for the person to say, who lends it.
      const client = computer
        ? { fetch: computer, allowPrivate: true }
        : { fetch: services.fetch, allowPrivate };
      return fetchGuarded(client, url, signal, kind);
    },
  };
}

/**
 * Null for nobody, so that callers reading a kind with ?. get undefined, the same as for a person
 * who chose nothing.
 */
function preferredModels({ prefs }: Services, userId: string | null): UserPrefs["models"] | null {
  return userId === null ? null : prefs.get(userId).models;
}
