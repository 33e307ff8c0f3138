import { appError } from "@velmora/protocol/rpc/jsonrpc";

/** The bytes that a client sent; what isn't base64 all through would be stored as something else. */
export function base64Bytes(text: string): Buffer {
  const bytes = Buffer.from(text, "base64");
  const digits = text.length - (/=*$/.exec(text.slice(-2))?.[0].length ?? 0);
  if (bytes.length !== Math.floor((digits * 3) / 4)) {
    throw appError("invalid_request", "The file arrived damaged. Send it again.");
  }
  return bytes;
}
