/*
 * Connects conversations to the makers of images, videos and audio. Model lists and availability
 * are asked with the few facts that mediaSession takes from a row, while generating passes its
 * input and context straight to the maker.
 */
import type { MediaPort } from "../../agent/ports.ts";
import type { MediaTool } from "../../agent/tool-services.ts";
import type { MediaSession } from "../../media/making/maker-deps.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import type { MediaMaker } from "../areas/media-makers.ts";
import { modelOp } from "../error-wrappers.ts";
import type { Services } from "../services.ts";

/** What conversations tell their models about the media that they can make. */
export function sessionMedia({ images, videos, audio }: Services): MediaPort {
  return {
    areaNote: (sessionId, area) => modelOp(() => images.areaNote(sessionId, area)),
    modelLists: async (session) => {
      const facts = mediaSession(session);
      // The makers are asked at once and the results keep the array's order. One failure rejects
      // the whole answer.
      const [image, video, sound] = await Promise.all(
        [images, videos, audio].map((maker) => maker.modelList(facts)),
      );
      return { image, video, audio: sound };
    },
  };
}

export const mediaTool = (maker: MediaMaker): MediaTool => ({
  available: (session) => maker.available(mediaSession(session)),
  generate: (input, context) => maker.generate(input, context),
});

/** What the makers of media need to know of a session. */
export function mediaSession({ userId, mode, temporary, overrides }: SessionRow): MediaSession {
  // An unset model leaves the key out entirely instead of passing it as undefined.
  const { imageModel } = overrides;
  return {
    userId,
    mode,
    temporary: isTemporary({ temporary }),
    ...(imageModel !== undefined && { imageModel }),
  };
}
