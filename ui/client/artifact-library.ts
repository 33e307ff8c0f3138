import { useQuery } from "@tanstack/react-query";
import type { ArtifactListItem, ArtifactType } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

const artifactsPageSize = 60;

/** As much of the list as was read, the latest first. */
export interface ArtifactList {
  readonly items: readonly ArtifactListItem[];
  readonly nextCursor: string | null;
}

const readPage = (type: ArtifactType | null, cursor?: string): Promise<ArtifactList> =>
  rpcClient.call("artifacts.listAll", {
    limit: artifactsPageSize,
    ...(cursor && { cursor }),
    ...(type && { type }),
  });

/** Everything that the assistant built for the person, a page at a time. */
export function useArtifactLibrary(type: ArtifactType | null) {
  const queryKey = queryKeys.artifacts(type);
  const [isLoadingMore, setIsLoadingMore] = useState(false);
  const { data } = useQuery({
    queryKey,
    queryFn: async () => {
      const first = await readPage(type);
      return withFirstPage(queryClient.getQueryData<ArtifactList>(queryKey), first);
    },
    refetchOnMount: "always",
  });

  const loadMore = async () => {
    if (!data?.nextCursor) return;
    setIsLoadingMore(true);
    try {
      const next = await readPage(type, data.nextCursor);
      queryClient.setQueryData<ArtifactList>(queryKey, (list) => list && withNextPage(list, next));
    } catch {
      // The button stays, to try again.
    } finally {
      setIsLoadingMore(false);
    }
  };
  return { list: data, loadMore, isLoadingMore };
}

/**
 * The list with its first page read anew. What follows that page stays as it was: sessions at work change
 * far too often to read everything again.
 */
export function withFirstPage(before: ArtifactList | undefined, first: ArtifactList): ArtifactList {
  const ids = new Set(first.items.map(({ id }) => id));
  const last = first.items.at(-1);
  const overlap = before?.items.findLastIndex(({ id }) => ids.has(id)) ?? -1;
  // Without a common artifact, some between the two may be missing.
  if (!before || !last || !first.nextCursor || overlap < 0) return first;
  const rest = before.items.filter((item) => !ids.has(item.id) && follows(item, last));
  return rest.length > 0
    ? { items: [...first.items, ...rest], nextCursor: before.nextCursor }
    : first;
}

function withNextPage(list: ArtifactList, next: ArtifactList): ArtifactList {
  const ids = new Set(list.items.map(({ id }) => id));
  const added = next.items.filter(({ id }) => !ids.has(id));
  return { items: [...list.items, ...added], nextCursor: next.nextCursor };
}

const follows = (item: ArtifactListItem, other: ArtifactListItem) =>
  item.updatedAt < other.updatedAt || (item.updatedAt === other.updatedAt && item.id < other.id);

/** Artifacts go with their conversation. */
export function forgetArtifactsOf(sessionId: string): void {
  queryClient.setQueriesData<ArtifactList>({ queryKey: ["artifacts"] }, (list) =>
    list ? { ...list, items: list.items.filter((item) => item.sessionId !== sessionId) } : list,
  );
}
