/*
 * Marks the queries under the memory key as stale, which makes those in use load again; the
 * returned promise waits for that.
 */
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";

export const refreshMemory = () => queryClient.invalidateQueries({ queryKey: queryKeys.memory });
