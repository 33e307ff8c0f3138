/*
 * Reads sessions and groups into the query cache. The whole session filter is part of the key, so
 * each combination is cached on its own.
 */
import { keepPreviousData, useQuery } from "@tanstack/react-query";
import type { SessionSummary } from "@velmora/protocol/domain";
import type { Mode } from "@velmora/protocol/settings";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export interface SessionFilter {
  mode?: Mode;
  projectId?: string;
  query?: string;
  archived?: "active" | "archived" | "all";
}

const LIST_MAX = 200;
/**
 * Applied as `select`, after the fetch: the cache keeps the temporary sessions, and they count
 * towards the limit. If 5 of 200 fetched are temporary, the caller sees 195.
 */
const withoutTemporary = (sessions: SessionSummary[]) =>
  sessions.filter((session) => !session.temporary);

export function useSessions(filter: SessionFilter = {}, { enabled = true } = {}) {
  const { mode, projectId, query, archived } = filter;
  return useQuery({
    queryKey: queryKeys.sessions(mode, projectId, query, archived),
    queryFn: () => rpcClient.call("sessions.list", { ...filter, limit: LIST_MAX }),
    select: withoutTemporary,
    // While another text is looked for, the last result stays.
    placeholderData: query ? keepPreviousData : undefined,
    staleTime: 0,
    enabled,
  });
}

export function useGroups({ enabled = true } = {}) {
  return useQuery({
    queryKey: queryKeys.groups,
    queryFn: () => rpcClient.call("groups.list", {}),
    enabled,
  });
}
