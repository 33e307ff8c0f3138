/*
 * Sends an account change and puts the server's answer into the query cache, so readers of
 * `queryKeys.account` need no new request; a failed call leaves the cache untouched.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";

export async function updateAccount(change: {
  name?: string;
  avatar?: string | null;
}): Promise<void> {
  const account = await rpcClient.call("account.update", change);
  queryClient.setQueryData<UserSummary>(queryKeys.account, account);
}
