import type { ImagePart, Message, Part, TextPart } from "@velmora/protocol/messages";

/** The images that a request sends, in order: those of people and of tool results. */
export function imagesOf(messages: readonly Message[]): ImagePart[] {
  return messages
    .filter((message) => message.role !== "assistant")
    .flatMap((message) => message.parts)
    .flatMap((part) => (part.type === "tool_result" ? part.content : [part]))
    .filter((part) => part.type === "image");
}

/** The very same list when nothing is replaced. */
export function replaceImages(
  messages: readonly Message[],
  replacements: ReadonlyMap<ImagePart, readonly (ImagePart | TextPart)[]>,
): readonly Message[] {
  if (replacements.size === 0) return messages;
  const replaced = <Kept extends Part>(part: Kept): readonly (Kept | ImagePart | TextPart)[] =>
    (part.type === "image" ? replacements.get(part) : undefined) ?? [part];
  return messages.map((message) => {
    if (!imagesOf([message]).some((image) => replacements.has(image))) return message;
    const parts = message.parts.flatMap((part): readonly Part[] =>
      part.type === "tool_result"
        ? [{ ...part, content: part.content.flatMap(replaced) }]
        : replaced(part),
    );
    return { ...message, parts };
  });
}

/** A remark of the system in the place of an image or behind it. */
export function imageNote(sentence: string): TextPart {
  return { type: "text", text: `[${sentence}]` };
}
