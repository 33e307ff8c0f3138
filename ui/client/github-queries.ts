/*
 * Keeps the cached GitHub status in step with connecting and disconnecting. Both write the new
 * status straight into the query cache, so views change without another request for it.
 */
import { useQuery } from "@tanstack/react-query";
import { toast } from "sonner";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

interface GitHubStatus {
  readonly connected: boolean;
  readonly login?: string | undefined;
}

/** Whether the person's GitHub account is connected; asked anew wherever it is shown. */
export function useGitHubStatus() {
  return useQuery({
    queryKey: queryKeys.github,
    queryFn: () => rpcClient.call("github.status", {}),
    staleTime: 0,
  });
}

export function gitHubConnected(login = ""): void {
  queryClient.setQueryData<GitHubStatus>(queryKeys.github, { connected: true, login });
  // Lists loaded before the connection are stale now; nothing waits for them to load again.
  void queryClient.invalidateQueries({ queryKey: queryKeys.githubRepos });
  void queryClient.invalidateQueries({ queryKey: queryKeys.codespaces });
  toast.success(`Connected to GitHub as @${login}.`);
}

export async function disconnectGitHub(): Promise<void> {
  await rpcClient.call("github.disconnect", {});
  // Reached only when the server call succeeds; a failure leaves the cached status as it was.
  queryClient.setQueryData<GitHubStatus>(queryKeys.github, { connected: false });
  queryClient.removeQueries({ queryKey: queryKeys.codespaces });
}
