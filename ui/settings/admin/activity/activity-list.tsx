/*
 * Loads the audit log page by page for the current filter and shows it as a table, or as a list in
 * a narrow window. The filter is part of the query key, so a changed one has a log of its own,
 * with its own pages. When more is to be had, `AutoLoadMore` at the end fetches the next page by
 * the cursor that the last one returned.
 */
import { useInfiniteQuery } from "@tanstack/react-query";
import { RefreshCw } from "lucide-react";
import { useState } from "react";
import { describeError } from "../../../client/describe-error.ts";
import { useIsNarrow } from "../../../client/narrow-window.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { AutoLoadMore } from "../../../kit/auto-load-more.tsx";
import { Button } from "../../../kit/button.tsx";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { SettingsTable } from "../../settings-table.tsx";
import { ActivityListItem, ActivityTableRow } from "./activity-event.tsx";
import { ActivityFilters } from "./activity-filters.tsx";
import type { ActivityFiltering } from "./use-activity-filters.ts";

const ACTIVITY_PAGE_SIZE = 50;
const columns = [{ label: "When" }, { label: "Who" }, { label: "What" }, { label: "From" }];

/** Who changed what, newest first. */
export function ActivityList({ filtering }: { filtering: ActivityFiltering }) {
  const { label, description } = settingMeta("activity.log");
  const { filter, active } = filtering;
  const isNarrow = useIsNarrow();
  // One id for the whole list, so opening an event closes the one that was open.
  const [openId, setOpenId] = useState<string | null>(null);
  const log = useInfiniteQuery({
    queryKey: ["audit", "events", filter],
    // The cursor is the `next` of the page before; the spread leaves the key out when there is
    // none.
    queryFn: ({ pageParam }) =>
      rpcClient.call("audit.list", {
        ...filter,
        limit: ACTIVITY_PAGE_SIZE,
        ...(pageParam && { cursor: pageParam }),
      }),
    initialPageParam: "",
    // A page without `next` is the last: `hasNextPage` turns false and the loader at the end goes
    // away.
    getNextPageParam: ({ next }) => next,
    staleTime: 0,
    refetchOnMount: "always",
  });
  const { isFetching, isFetchingNextPage, hasNextPage } = log;

  const events = log.data?.pages.flatMap((page) => page.events) ?? [];
  // A change of width swaps the component, but the open event stays open because `openId` is kept
  // here.
  const Event = isNarrow ? ActivityListItem : ActivityTableRow;
  const rows = events.map((event) => (
    <Event
      key={event.id}
      event={event}
      open={event.id === openId}
      onToggle={() => setOpenId(event.id === openId ? null : event.id)}
    />
  ));
  // The order of the checks matters. An error replaces the rows even if pages are loaded, and
  // pending is tested before emptiness, since `events` is also empty before the first answer. The
  // loader is keyed by the number of events, so a page that adds some mounts it anew. With
  // `cancelRefetch: false`, asking for more doesn't cancel a fetch in progress. Refresh shows as
  // loading for other fetches than that of the next page, which the loader shows itself.
  return (
    <SettingsSection
      id="activity.log"
      title={label}
      description={description}
      action={
        <Button
          size="sm"
          variant="ghost"
          leadingIcon={RefreshCw}
          loading={isFetching && !isFetchingNextPage}
          onClick={() => log.refetch()}
        >
          Refresh
        </Button>
      }
    >
      <ActivityFilters {...filtering} />
      {log.error ? (
        <p role="alert" className="text-danger-text">
          {describeError(log.error).message}
        </p>
      ) : log.isPending ? (
        <p className="text-muted">Loading…</p>
      ) : events.length === 0 ? (
        <p className="text-muted">
          {active ? "Nothing matches these filters." : "Nothing has been recorded yet."}
        </p>
      ) : (
        <>
          {isNarrow ? (
            <ul aria-label="Activity">{rows}</ul>
          ) : (
            <SettingsTable label="Activity" columns={columns}>
              {rows}
            </SettingsTable>
          )}
          {hasNextPage && (
            <AutoLoadMore
              key={events.length}
              label="Load more"
              margin={240}
              loading={isFetchingNextPage}
              load={() => log.fetchNextPage({ cancelRefetch: false })}
            />
          )}
        </>
      )}
    </SettingsSection>
  );
}
