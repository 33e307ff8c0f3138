import { useQuery } from "@tanstack/react-query";
import { useActionError } from "../../client/use-action-error.ts";

/** One of the lists of ways into the account, asked anew at each showing, and changes to it. */
export function useAccountList<List>(queryKey: readonly string[], fetch: () => Promise<List>) {
  const query = useQuery({ queryKey, queryFn: fetch, staleTime: 0 });
  const { run } = useActionError({ toast: true });
  /** A failure is told in a notice; either way the list is asked again. */
  const change = async (action: () => Promise<unknown>) => {
    await run(action);
    await query.refetch();
  };
  return { ...query, change };
}
