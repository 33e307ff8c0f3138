/*
 * Flattens a message's parts into one list of the stored files they refer to, in part order, then
 * stamps each entry with the message's id and ordinal.
 */
import type { Message, Part } from "@velmora/protocol/messages";

/** A stored file that a message shows or carries. */
export interface BlobUse {
  readonly sha: string;
  readonly mime: string;
  readonly kind: "image" | "document" | "result" | "generated" | "saved";
  /**
   * Filled in for documents only; the other kinds leave it out.
   */
  readonly name?: string;
  readonly messageId: string;
  /** The message's place in its conversation, counted from 1. */
  readonly ordinal: number;
}

export function blobUses({ id, parts }: Pick<Message, "id" | "parts">, ordinal: number): BlobUse[] {
  return parts.flatMap(usesOf).map((use) => ({ ...use, messageId: id, ordinal }));
}

/**
 * A blob that occurs twice is listed twice, since nothing here merges equal hashes.
 */
function usesOf(part: Part): Omit<BlobUse, "messageId" | "ordinal">[] {
  switch (part.type) {
    case "image":
      return [{ sha: part.blob, mime: part.mime, kind: "image" }];
    case "document":
      return [{ sha: part.blob, mime: part.mime, kind: "document", name: part.name }];
    case "tool_result": {
      // Two images and a saved file, with nothing generated, give three uses: result, result,
      // saved.
      const { content, generated = [], saved } = part;
      const images = content.filter((shown) => shown.type === "image");
      return [
        ...images.map(({ blob, mime }) => ({ sha: blob, mime, kind: "result" as const })),
        ...generated.map(({ blob, mime }) => ({ sha: blob, mime, kind: "generated" as const })),
        ...(saved ? [{ sha: saved.blob, mime: saved.mime, kind: "saved" as const }] : []),
      ];
    }
    default:
      return [];
  }
}
