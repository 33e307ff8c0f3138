import { isRecord, RpcError } from "@velmora/protocol/rpc/jsonrpc";
import type { WorkspaceRunner } from "./workspace.ts";

/**
 * Where a path leads through all links, also when nothing is there yet: a write would make it.
 * Undefined when the runner can't tell.
 */
export async function ledTo(
  runner: Pick<WorkspaceRunner, "call">,
  path: string,
): Promise<string | undefined> {
  try {
    return (await runner.call("fs.stat", { path })).path;
  } catch (error) {
    const data = error instanceof RpcError ? error.data : undefined;
    return isRecord(data) && typeof data.path === "string" ? data.path : undefined;
  }
}
