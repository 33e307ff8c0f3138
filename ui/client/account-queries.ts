/*
 * Reads the signed-in person's account through the shared query cache and hands the result on as
 * `account`.
 */
import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

/** The person who is signed in. */
export function useAccount() {
  const query = useQuery({
    queryKey: queryKeys.account,
    queryFn: () => rpcClient.call("account.get", {}),
  });
  return { ...query, account: query.data };
}
