/*
 * Wraps the workspace calls in React Query hooks, so that components asking for the same thing
 * share one cached answer. Every key but the list's begins with the folder's own key, followed by
 * what was asked and the arguments that change the answer, so two paths or two searches don't
 * share a result. The git, grep and find hooks stay disabled while their input is empty.
 */
import { keepPreviousData, useQuery } from "@tanstack/react-query";
import type { DiffCompare } from "@velmora/protocol/workspace-view";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export function useWorkspaces() {
  return useQuery({
    queryKey: queryKeys.workspaces,
    queryFn: () => rpcClient.call("workspaces.list", {}),
  });
}

export function useWorkspaceFiles(workspaceId: string, dir: string) {
  return useQuery({
    queryKey: [...queryKeys.workspace(workspaceId), "files", dir],
    queryFn: () => rpcClient.call("workspaces.files", { workspaceId, dir }),
  });
}

export function useWorkspaceFile(workspaceId: string, path: string) {
  return useQuery({
    queryKey: [...queryKeys.workspace(workspaceId), "file", path],
    queryFn: () => rpcClient.call("workspaces.readFile", { workspaceId, path }),
  });
}

/** For files that aren't text. */
export function useWorkspaceFileBytes(workspaceId: string, path: string) {
  return useQuery({
    queryKey: [...queryKeys.workspace(workspaceId), "bytes", path],
    queryFn: () => rpcClient.call("workspaces.fileBytes", { workspaceId, path }),
  });
}

/** Asks nothing while there is no folder. */
export function useGitStatus(workspaceId: string | null | undefined) {
  // Hooks can't be skipped between renders, so a missing id becomes the value that `enabled` tests
  // for below.
  const id = workspaceId ?? "";
  return useQuery({
    queryKey: [...queryKeys.workspace(id), "git"],
    queryFn: () => rpcClient.call("workspaces.gitStatus", { workspaceId: id }),
    enabled: id !== "",
  });
}

export function useWorkspaceDiff(
  workspaceId: string,
  compare: DiffCompare = "head",
  sessionId?: string,
) {
  // Without a session the key ends in null, while the request leaves the field out altogether.
  return useQuery({
    queryKey: [...queryKeys.workspace(workspaceId), "diff", compare, sessionId ?? null],
    queryFn: () =>
      rpcClient.call("workspaces.diff", {
        workspaceId,
        compare,
        ...(sessionId ? { sessionId } : {}),
      }),
  });
}

/** Lines that hold the text. While a longer text is looked for, the last result stays. */
export function useWorkspaceGrep(workspaceId: string, query: string) {
  return useQuery({
    queryKey: [...queryKeys.workspace(workspaceId), "grep", query],
    // The signal aborts once no component uses this key any more, as when "ab" becomes "abc", so
    // the call can be given up.
    queryFn: ({ signal }) => rpcClient.call("workspaces.grep", { workspaceId, query }, { signal }),
    enabled: query !== "",
    placeholderData: keepPreviousData,
  });
}

/** Files whose path fits the text. */
export function useFindFiles(workspaceId: string, query: string) {
  // The result kept meanwhile belongs to the earlier text; `isPlaceholderData` tells the two
  // apart.
  return useQuery({
    queryKey: [...queryKeys.workspace(workspaceId), "find", query],
    queryFn: ({ signal }) =>
      rpcClient.call("workspaces.findFiles", { workspaceId, query }, { signal }),
    enabled: query !== "",
    placeholderData: keepPreviousData,
  });
}
