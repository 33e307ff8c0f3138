import { appError, type RpcError } from "@velmora/protocol/rpc/jsonrpc";

/** The same answer for a conversation that is gone and for one that isn't the caller's to see. */
export function noConversation(): RpcError {
  return appError("not_found", "That conversation no longer exists.");
}
