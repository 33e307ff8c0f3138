import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

/** The person's usage by day, model and mode, or everybody's for an admin; asked anew at each showing. */
export function useUsage(days: number, everyone = false) {
  return useQuery({
    queryKey: [...queryKeys.usage, days, everyone],
    queryFn: () =>
      rpcClient.call("usage.summary", {
        days,
        timezoneOffset: new Date().getTimezoneOffset(),
        ...(everyone && { everyone }),
      }),
    staleTime: 0,
    refetchOnMount: "always",
    placeholderData: keepPreviousData,
  });
}
