import { keepPreviousData, useInfiniteQuery, useQuery } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { useImageGenerationAvailable } from "../../client/app-info.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { ALL, type GalleryKind } from "./gallery-words.ts";

const PAGE_SIZE = 48;

export interface GalleryFilter {
  readonly query: string;
  readonly ref: string;
  readonly kind: GalleryKind;
}

/** What the person had made, page by page. */
export function useGeneratedImages({ query, ref, kind }: GalleryFilter) {
  const enabled = useImageGenerationAvailable();
  const list = useInfiniteQuery({
    queryKey: ["generatedImagePages", query, ref, kind],
    queryFn: ({ pageParam }) =>
      rpcClient.call("generatedImages.list", {
        limit: PAGE_SIZE,
        ...(pageParam !== null && { before: pageParam }),
        ...(query && { query }),
        ...(ref !== ALL && { ref }),
        ...(kind !== ALL && { kind }),
      }),
    initialPageParam: null as number | null,
    getNextPageParam: ({ next }) => next,
    enabled,
    staleTime: 0,
    refetchOnMount: "always",
    placeholderData: keepPreviousData,
  });
  useReadAgainWhenChanged(list.refetch, enabled);
  return list;
}

/**
 * Every change of a session may have brought or taken pictures, and few do: the newest one and the size of
 * all tell it, without reading hundreds of them again.
 */
function useReadAgainWhenChanged(readAgain: () => unknown, enabled: boolean): void {
  const { data } = useQuery({
    queryKey: [...queryKeys.generatedImages, "newest"],
    queryFn: async () => {
      const { items, totalBytes } = await rpcClient.call("generatedImages.list", { limit: 1 });
      return `${items[0]?.createdAt} ${totalBytes}`;
    },
    enabled,
  });
  const known = useRef(data);
  useEffect(() => {
    if (data === known.current) return;
    if (known.current !== undefined) readAgain();
    known.current = data;
  }, [data, readAgain]);
}
