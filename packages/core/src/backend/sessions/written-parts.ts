import type { Part } from "@velmora/protocol/messages";
import { appError } from "@velmora/protocol/rpc/jsonrpc";

/**
 * What a person's message can hold: words, files, and marks on passages and pictures. All else is the
 * system's or the model's to write; from a client it would pass for their word.
 */
export function writtenParts(parts: readonly Part[]): Part[] {
  const written = parts.filter(mayBeWritten);
  if (written.length === 0) throw appError("invalid_request", "That message is empty.");
  return written;
}

function mayBeWritten(part: Part): boolean {
  switch (part.type) {
    case "text":
    case "image":
    case "document":
      return true;
    case "context":
      return part.notice?.kind === "quote" || part.notice?.kind === "area";
    case "thinking":
    case "tool_call":
    case "tool_result":
      return false;
  }
}
