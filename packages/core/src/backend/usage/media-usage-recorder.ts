/*
 * Stores one row in `usage_events` for each use of a media model. The three public methods pass
 * only the counts that their kind has; `record` fills in the others with zeros and hands the row
 * to `insert`. An error while storing ends up in the log.
 */
import type { MediaUse } from "../../media/making/maker-deps.ts";
import { newId } from "../../store/new-id.ts";
import type { Services } from "../services.ts";

/** Keeps what making media used. None of it fails its caller, and none counts towards limits. */
export interface MediaUsageRecorder {
  images(use: MediaUse & { readonly images: number }): void;
  videos(use: MediaUse & { readonly videos: number; readonly videoSeconds: number }): void;
  /** With the characters that were read out, for speech. */
  sounds(use: MediaUse & { readonly seconds: number; readonly chars: number }): void;
}

export function mediaUsageRecorder(services: Services): MediaUsageRecorder {
  const record = (kind: string, use: MediaUse, made: Partial<Made>) => {
    try {
      // The given counts overwrite the zeros: `{ images: 2 }` is stored with 2 images and 0 for
      // the other five.
      insert(services, use, { ...NOTHING, ...made });
    } catch (error) {
      services.platform.logger.error(`recording ${kind} usage failed`, error);
    }
  };
  return {
    images: (use) => record("image", use, { images: use.images }),
    videos: (use) => record("video", use, { videos: use.videos, videoSeconds: use.videoSeconds }),
    // One call is one sound, however long it is: 3 seconds with 9 characters become 1, 3 and 9.
    sounds: (use) =>
      record("sound", use, { audios: 1, audioSeconds: use.seconds, audioChars: use.chars }),
  };
}

const NOTHING = {
  images: 0,
  videos: 0,
  videoSeconds: 0,
  audios: 0,
  audioSeconds: 0,
  audioChars: 0,
};
/**
 * Derived from the zeros, so a new count starts there and then needs its column in `insert`.
 */
type Made = typeof NOTHING;

/**
 * Input and output tokens are fixed at 0 within the statement, so they have no placeholder; the
 * values must keep the order of the remaining columns.
 */
function insert({ database }: Services, use: MediaUse, made: Made): void {
  database.run(
    `INSERT INTO usage_events (id, ts, user_id, provider_id, model_id, session_id, mode, input,
        output, duration_ms, cost_usd, cost_estimated, images, videos, video_seconds, audios,
        audio_seconds, audio_chars)
      VALUES (?, ?, ?, ?, ?, ?, ?, 0, 0, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    newId(),
    Date.now(),
    use.userId,
    use.providerId,
    use.modelId,
    use.sessionId,
    use.mode,
    use.durationMs,
    use.costUsd,
    Number(use.costEstimated),
    made.images,
    made.videos,
    made.videoSeconds,
    made.audios,
    made.audioSeconds,
    made.audioChars,
  );
}
