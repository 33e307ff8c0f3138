/*
 * Fetches the usage summary for a mode and a period and shows it beneath two switches, one for the
 * view and one for the period. Both views draw on the same query result, so changing the view
 * fetches nothing by itself, while changing the period changes the query key.
 */
import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { classNames } from "../../kit/class-names.ts";
import { SegmentedControl } from "../../kit/segmented-control.tsx";
import { StatsModels } from "./stats-models.tsx";
import { StatsOverview } from "./stats-overview.tsx";

const statsTabs = [
  { value: "overview", label: "Overview" },
  { value: "models", label: "Models" },
] as const;

const statsPeriods = [
  { value: "all", label: "All" },
  { value: "30", label: "30d" },
  { value: "7", label: "7d" },
] as const;

type Period = (typeof statsPeriods)[number]["value"];
/**
 * Null stands for a period without a limit. The keys have to match the values of the period
 * switch.
 */
const periodDays = { all: null, "30": 30, "7": 7 } as const;

function useStatsSummary(mode: "code" | "work", period: Period) {
  const days = periodDays[period];
  // Each mode and period is cached on its own. While a new period loads, the previous figures stay
  // as placeholder data; without them the panel would vanish and come back at every switch.
  return useQuery({
    queryKey: ["stats", mode, days],
    // The offset is in minutes and positive west of UTC, so UTC-5 sends 300. It is read at each
    // request and isn't part of the key.
    queryFn: () =>
      rpcClient.call("stats.summary", {
        mode,
        days,
        timezoneOffset: new Date().getTimezoneOffset(),
      }),
    staleTime: 0,
    placeholderData: keepPreviousData,
  });
}

/** How much somebody has used Code or Cowork. */
export function StatsPanel({ mode, className }: { mode: "code" | "work"; className?: string }) {
  const [tab, setTab] = useState<(typeof statsTabs)[number]["value"]>("overview");
  const [period, setPeriod] = useState<Period>("all");
  const { data: stats } = useStatsSummary(mode, period);
  // Nothing is drawn before the first result, not even a spinner, nor when that first request
  // fails.
  if (!stats) return null;
  return (
    <section
      aria-label={mode === "code" ? "Your Code stats" : "Your Cowork stats"}
      className={classNames("w-full max-w-[480px] rounded-lg border bg-surface p-3", className)}
    >
      <div className="mb-3 flex justify-between gap-2">
        <SegmentedControl
          aria-label="Stats view"
          size="xs"
          items={statsTabs}
          value={tab}
          onValueChange={setTab}
        />
        <SegmentedControl
          aria-label="Period"
          size="xs"
          items={statsPeriods}
          value={period}
          onValueChange={setPeriod}
        />
      </div>
      {tab === "overview" ? <StatsOverview stats={stats} /> : <StatsModels stats={stats} />}
    </section>
  );
}
