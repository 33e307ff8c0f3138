/*
 * Sends a project change to the server and merges the project it returns into the query cache, so
 * nothing changes on screen if the call fails.
 */
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { CallInput } from "@velmora/protocol/rpc/jsonrpc";
import type { Project } from "@velmora/protocol/workspaces";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export type ProjectPatch = Omit<CallInput<AppContract, "projects.update">, "id">;

/** Changes a project, and shows the change at once where the project is open. */
export async function updateProject(id: string, patch: ProjectPatch): Promise<void> {
  const project = await rpcClient.call("projects.update", { id, ...patch });
  // With nothing cached, the updater returns undefined and the cache stays empty; otherwise fields
  // that the reply lacks are kept.
  queryClient.setQueryData<Project>(
    queryKeys.project(id),
    (known) => known && { ...known, ...project },
  );
}
