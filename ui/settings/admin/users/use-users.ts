import { useQuery } from "@tanstack/react-query";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";

/** Everybody with an account, asked anew at each showing of the page. */
export function useUsers() {
  return useQuery({
    queryKey: queryKeys.users,
    queryFn: () => rpcClient.call("users.list", {}),
    refetchOnMount: "always",
  });
}

/** Changes an account. The list is asked again even after a refusal, so that it shows what holds. */
export async function userAction<Result>(
  action: () => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await action();
  } catch (error) {
    toastError(error);
    return undefined;
  } finally {
    void queryClient.invalidateQueries({ queryKey: queryKeys.users });
  }
}
