import { imageId } from "@velmora/protocol/images";
import type { Message } from "@velmora/protocol/messages";

/** A picture of the conversation, by the id under which models name it. */
export interface ConversationImage {
  readonly id: string;
  readonly blob: string;
  readonly mime: string;
}
export type ConversationImages = ReadonlyMap<string, ConversationImage>;

/** How models refer to a picture, in markdown and in pages that they write. */
export const IMAGE_REF_PATTERN = /velmora-image:(img_[0-9a-f]{8})(?![A-Za-z0-9_])/g;
const mark = "velmora-image:";

/** Markdown allows only web addresses, so references pass through it as an address that leads nowhere. */
export const imagePlaceholderPrefix = "https://images.velmora.invalid/";

export function conversationImages(messages: readonly Message[]): ConversationImages {
  const images = new Map<string, ConversationImage>();
  for (const { parts } of messages) {
    for (const part of parts) {
      const found =
        part.type === "image"
          ? [part]
          : part.type === "tool_result"
            ? [...part.content.filter(({ type }) => type === "image"), ...(part.generated ?? [])]
            : [];
      for (const image of found) {
        if (!("blob" in image)) continue;
        const id = imageId(image.blob);
        if (!images.has(id)) images.set(id, { id, blob: image.blob, mime: image.mime });
      }
    }
  }
  return images;
}

export const sameImages = (a: ConversationImages, b: ConversationImages): boolean =>
  a.size === b.size && [...a].every(([id, { blob }]) => b.get(id)?.blob === blob);

/** The ids that a text refers to, each once, in order. */
export const imageRefIds = (text: string): string[] =>
  text.includes(mark)
    ? [...new Set(Array.from(text.matchAll(IMAGE_REF_PATTERN), ([, id = ""]) => id))]
    : [];

/** A picture that the conversation doesn't have disappears from its text. */
export function resolveImageRefs(text: string, images: ConversationImages): string {
  if (!text.includes(mark)) return text;
  return text.replace(IMAGE_REF_PATTERN, (_, id: string) =>
    images.has(id) ? imagePlaceholderPrefix + id : "",
  );
}
