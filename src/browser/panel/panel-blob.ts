/*
 * Turns a JSON-RPC request for a stored file into a response with its type and base64 bytes, or
 * into an error. The name is checked before the read and the size after it.
 */
import { rec, str } from "@velmora/core/loose-values";
import { PANEL_BLOB_MAX } from "@velmora/protocol/browser";
import { RpcErrorCode, type RpcId, type RpcResponse } from "@velmora/protocol/rpc/jsonrpc";
import type { PanelShell } from "./panel-link.ts";

const NOT_STORED = -32004;
const TOO_LARGE = -32005;

/** Answers a panel's request for a stored file, which it can't load by an address as windows do. */
export async function answerPanelBlob(
  request: Readonly<Record<string, unknown>>,
  readBlob: PanelShell["readBlob"],
): Promise<RpcResponse> {
  const id: RpcId =
    typeof request.id === "number" || typeof request.id === "string" ? request.id : null;
  const refusal = (code: number, message: string): RpcResponse => ({
    jsonrpc: "2.0",
    id,
    error: { code, message },
  });
  const sha256 = str(rec(request.params).sha256) ?? "";
  // Only 64 lower-case hex digits pass, so readBlob isn't called with anything else.
  if (!/^[\da-f]{64}$/.test(sha256)) {
    return refusal(RpcErrorCode.InvalidParams, "A stored file is named by its sha256.");
  }
  // A read that fails is answered like a file that isn't there.
  const blob = await readBlob(sha256).catch(() => null);
  if (!blob) return refusal(NOT_STORED, "That file isn’t stored here.");
  const { mime, bytes } = blob;
  // Measures the raw bytes; base64 makes them about a third longer, as 5 bytes become 8
  // characters.
  if (bytes.length > PANEL_BLOB_MAX) {
    const message =
      "That file is too large to show in the browser: open the chat in the Velmora app.";
    return refusal(TOO_LARGE, message);
  }
  return {
    jsonrpc: "2.0",
    id,
    result: { mime, dataBase64: Buffer.from(bytes).toString("base64") },
  };
}
