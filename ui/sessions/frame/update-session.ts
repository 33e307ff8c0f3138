import type { contract } from "@velmora/protocol/rpc/contract";
import type { CallInput } from "@velmora/protocol/rpc/jsonrpc";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";

type Change = Omit<CallInput<typeof contract, "sessions.update">, "id">;

/** Changes a session, and tells when that fails; what is shown follows the server's news. */
export async function updateSession(id: string, change: Change): Promise<void> {
  try {
    await rpcClient.call("sessions.update", { id, ...change });
  } catch (error) {
    toastError(error);
  }
}
