/*
 * Creates the filter state once for both parts, so the export covers the same filter as the list
 * above it.
 */
import { ActivityKeepAndExport } from "./activity/activity-keep-and-export.tsx";
import { ActivityList } from "./activity/activity-list.tsx";
import { useActivityFilters } from "./activity/use-activity-filters.ts";

export function ActivitySettings() {
  const filtering = useActivityFilters();
  return (
    <>
      <ActivityList filtering={filtering} />
      <ActivityKeepAndExport filter={filtering.filter} />
    </>
  );
}
