import { panelMayCall } from "@velmora/protocol/rpc/access";
import {
  CANCEL_METHOD,
  isRecord,
  RpcErrorCode,
  type RpcResponse,
} from "@velmora/protocol/rpc/jsonrpc";

/** Whether a panel's message goes on to the backend: if not, with the answer that it gets, if any. */
export function panelGate(message: unknown): "pass" | "drop" | RpcResponse {
  if (!isRecord(message) || message.jsonrpc !== "2.0") return "drop";
  const { id, method } = message;
  if (typeof method !== "string") return "drop";
  if (typeof id !== "number" && typeof id !== "string") {
    return method === CANCEL_METHOD ? "pass" : "drop";
  }
  if (panelMayCall(method)) return "pass";
  const refusal = `${method}: open Velmora itself to do this (the browser's side panel can't).`;
  return { jsonrpc: "2.0", id, error: { code: RpcErrorCode.MethodNotFound, message: refusal } };
}
