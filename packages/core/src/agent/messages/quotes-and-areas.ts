import { type Part, QUOTE_MAX_CHARS, QUOTE_MAX_COUNT } from "@velmora/protocol/messages";
import { escapeTags, MESSAGE_TAGS } from "@velmora/protocol/tags";
import { cutText } from "../../cut-text.ts";
import type { MediaPort } from "../ports.ts";

/**
 * People's clients mark quoted passages and parts of images. What the model reads about them is
 * written here, whatever text the client put beside the mark.
 */

const AREA_MAX_COUNT = 1;

export function withQuotes(parts: readonly Part[]): Part[] {
  let count = 0;
  return parts.flatMap((part): Part[] => {
    if (part.type !== "context" || part.notice?.kind !== "quote") return [part];
    const text = cutText(part.notice.text, QUOTE_MAX_CHARS).trim();
    if (text === "" || ++count > QUOTE_MAX_COUNT) return [];
    const quoted = escapeTags(text, MESSAGE_TAGS).replace(/^/gm, "> ");
    return [
      {
        type: "context",
        text: `The person is replying to this passage from earlier in the conversation:\n${quoted}`,
        notice: { kind: "quote", text },
      },
    ];
  });
}

/** Fails with a sentence when no image model can work with the marked area. */
export async function withAreas(
  media: Pick<MediaPort, "areaNote">,
  sessionId: string,
  parts: readonly Part[],
): Promise<Part[]> {
  const described: Part[] = [];
  let count = 0;
  for (const part of parts) {
    if (part.type !== "context" || part.notice?.kind !== "area") {
      described.push(part);
    } else if (++count <= AREA_MAX_COUNT) {
      const { image, mask } = part.notice;
      const text = await media.areaNote(sessionId, { image, mask });
      described.push({ type: "context", text, notice: { kind: "area", image, mask } });
    }
  }
  return described;
}
