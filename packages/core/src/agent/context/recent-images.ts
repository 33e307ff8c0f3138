/*
 * Swaps older images in tool results for a short text, with one set of tools and one wording for
 * screenshots and another for generated images. Both exports share keepRecentImages, which counts
 * the images first and then replaces from the oldest on, leaving the given messages unchanged.
 */
import type { Message, TextPart, ToolResultPart } from "@velmora/protocol/messages";

const SCREENSHOT_TOOLS = ["Screenshot", "ComputerAction"];
const LEFT_OUT: TextPart = { type: "text", text: "[An earlier screenshot, left out]" };
const GENERATED_TOOLS = ["GenerateImage"];
const GENERATED_LEFT_OUT: TextPart = { type: "text", text: "[An earlier image, left out]" };

export const keepRecentScreenshots = (messages: readonly Message[], keep: number, step = 5) =>
  keepRecentImages(messages, SCREENSHOT_TOOLS, LEFT_OUT, keep, step);

export const keepRecentGenerated = (messages: readonly Message[], keep: number, step = 4) =>
  keepRecentImages(messages, GENERATED_TOOLS, GENERATED_LEFT_OUT, keep, step);

/**
 * Replaces the older images in the results of some tools. They go in blocks of `step`, since each
 * change of an old message costs the cache that the provider keeps of the conversation.
 */
function keepRecentImages(
  messages: readonly Message[],
  toolNames: readonly string[],
  leftOut: TextPart,
  keep: number,
  step: number,
): readonly Message[] {
  // A result names its call but not its tool, so the calls have to be collected before any result
  // can be judged.
  const callIds = new Set(
    messages.flatMap(({ parts }) =>
      parts.flatMap((part) =>
        part.type === "tool_call" && toolNames.includes(part.name) ? part.id : [],
      ),
    ),
  );
  const imagesIn = ({ parts }: Message) =>
    parts
      .flatMap((part) =>
        part.type === "tool_result" && callIds.has(part.callId) ? part.content : [],
      )
      .filter((item) => item.type === "image").length;

  const count = messages.reduce((total, message) => total + imagesIn(message), 0);
  // With `keep` 3 and `step` 5, 12 images are 9 too many, which makes one full block: 5 go and 7
  // stay. Up to 7 images, nothing changes.
  let toDrop = Math.floor(Math.max(0, count - keep) / step) * step;
  if (toDrop === 0) return messages;

  const pruned = (result: ToolResultPart): ToolResultPart => ({
    ...result,
    content: result.content.map((item) => (item.type === "image" && toDrop-- > 0 ? leftOut : item)),
  });
  // Goes from the oldest message to the newest, since `pruned` counts `toDrop` down across
  // messages.
  return messages.map((message) => {
    if (toDrop <= 0 || imagesIn(message) === 0) return message;
    const parts = message.parts.map((part) =>
      part.type === "tool_result" && callIds.has(part.callId) ? pruned(part) : part,
    );
    return { ...message, parts };
  });
}
