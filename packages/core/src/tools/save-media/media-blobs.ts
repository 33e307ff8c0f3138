/*
 * Finds the stored blob behind a short media id by walking through a conversation's messages. Ids
 * aren't looked up in an index: each candidate's id is worked out from its blob and compared, and
 * without a match the result is undefined.
 */
import { audioId, type GeneratedImageMeta, imageId, videoId } from "@velmora/protocol/images";
import type { Message } from "@velmora/protocol/messages";

/** The blob of the first picture with this short id, whether attached, made or read from a file. */
export function imageBlob(messages: readonly Message[], id: string): string | undefined {
  // Pictures inside tool results are lifted to the level of the other parts, so one filter serves
  // both, in message order.
  return messages
    .flatMap(({ parts }) => parts)
    .flatMap((part) => (part.type === "tool_result" ? part.content : [part]))
    .flatMap((part) => (part.type === "image" ? part.blob : []))
    .find((blob) => imageId(blob) === id);
}

export const videoBlob = (messages: readonly Message[], id: string): string | undefined =>
  made(messages, "video").find((blob) => videoId(blob) === id);

export const soundBlob = (messages: readonly Message[], id: string): string | undefined =>
  made(messages, "audio").find((blob) => audioId(blob) === id);

/**
 * Video and audio are taken only from what tool results list as generated, not from their content.
 */
const made = (messages: readonly Message[], kind: GeneratedImageMeta["kind"]): string[] =>
  messages
    .flatMap(({ parts }) => parts)
    .flatMap((part) => (part.type === "tool_result" ? (part.generated ?? []) : []))
    .flatMap((item) => (item.kind === kind ? item.blob : []));
