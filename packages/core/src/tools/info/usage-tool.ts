/*
 * Tells the model how much of a plan or an API budget is used on the session's provider. The
 * report is fetched by session id and turned into lines: the usage windows first, then the costs,
 * then any notes. The helpers below each format one piece and read no clock themselves; `now` is
 * handed down from `run`.
 */
import { z } from "zod";
import type { UsageCost, UsageReport, UsageWindow } from "../../usage/usage-report.ts";
import { type AgentTool, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { utcSeconds } from "./time-tool.ts";

export interface UsageToolDeps {
  readonly now: () => number;
  /** Null when there is nothing to tell about what the session uses. */
  readonly report: (sessionId: string) => Promise<UsageReport | null>;
}

export const createUsageTool = ({ now, report }: UsageToolDeps): AgentTool =>
  defineTool({
    name: "Usage",
    description: ({ tier }) =>
      tier === "compact"
        ? "Shows plan limits or API cost used so far."
        : descriptionLines(
            "Shows how much of the person's plan limits or API spend is used on the provider that this session runs on: the windows of a subscription (such as 5-hour and weekly) with the share used and the time until each resets, or what a priced API has cost this session, today and over the last 7 days.",
            "- Use it before long or parallel work (many sub-agents, large searches) when the person may be close to a limit or a budget, or when they ask. Tell them when a window is nearly used up instead of carrying on silently.",
          ),
    input: z.object({}),
    readOnly: true,
    run: async (_input, { sessionId }) => {
      // The clock is read after the report has arrived, so the time it took to fetch doesn't
      // lengthen the time left until a reset.
      const found = await report(sessionId);
      return textOutput(
        found ? reportText(found, now()) : "This provider reports no limits or costs.",
      );
    },
  });

/**
 * Notes follow the figures when there are any. Without figures each note carries the provider's
 * name itself, since no heading stands above it. The last fallback is reached only without
 * windows, cost and notes.
 */
function reportText(report: UsageReport, now: number): string {
  const { provider, plan, windows, cost, notes = [] } = report;
  const head = plan ? `${provider} (${plan})` : provider;
  const lines = [...windowLines(head, windows, now), ...costLines(head, cost)];
  if (lines.length > 0) return [...lines, ...notes].join("\n");
  return notes.map((note) => `${head}: ${note}`).join("\n") || `${head}: nothing to report.`;
}

/**
 * Absent windows and an empty list differ: the first adds nothing, the second says that figures
 * are still to come.
 */
function windowLines(head: string, windows: UsageReport["windows"], now: number): string[] {
  if (!windows) return [];
  if (windows.length === 0) {
    return [
      `${head}: no usage figures yet. The plan reports them with each reply, so ask again after the next message.`,
    ];
  }
  const lines = windows.map((window) => {
    const used = `- ${windowName(window)}: ${Math.round(window.usedPercent)}% used`;
    const { resetsAt } = window;
    // Without a reset time the line ends after the share used.
    if (resetsAt === null) return used;
    return `${used}, resets in ${untilReset(resetsAt - now)} (${utcSeconds(resetsAt)})`;
  });
  return [`${head}, usage limits as last reported:`, ...lines];
}

function costLines(head: string, cost: UsageCost | undefined): string[] {
  if (!cost) return [];
  const { session, today, week, unpriced } = cost;
  const spent = `this session ${dollars(session)}, today ${dollars(today)}, last 7 days ${dollars(week)}`;
  return [
    `${head}, cost in US dollars: ${spent}.`,
    ...(unpriced ? ["Some requests have no known price and are not counted."] : []),
  ];
}

const DAY_MINUTES = 24 * 60;
const WEEK_MINUTES = 7 * DAY_MINUTES;

/**
 * A given name wins; otherwise the length makes one: 300 minutes is "5-hour", 4,320 is "3-day" and
 * 90 is "90-minute". The week has to be tested before whole days, or 10,080 minutes would read
 * "7-day".
 */
function windowName({ name, minutes }: UsageWindow): string {
  if (name) return name;
  if (minutes === null || minutes <= 0) return "Usage limit";
  if (minutes === WEEK_MINUTES) return "Weekly";
  if (minutes % DAY_MINUTES === 0) return `${minutes / DAY_MINUTES}-day`;
  if (minutes % 60 === 0) return `${minutes / 60}-hour`;
  return `${minutes}-minute`;
}

/**
 * Null means that no price is known, which must not look like zero: 0 gives "$0.00", and 0.004
 * gives "<$0.01" where rounding would hide the spend.
 */
function dollars(amount: number | null): string {
  if (amount === null) return "not priced";
  return amount > 0 && amount < 0.01 ? "<$0.01" : `$${amount.toFixed(2)}`;
}

/**
 * Names the two largest units at most and leaves out a zero: 93 minutes is "1 h 33 min", 1,470
 * minutes is "1 d", because minutes are dropped once there are days.
 */
function untilReset(ms: number): string {
  if (ms <= 0) return "now";
  // Twenty seconds would round to 0 minutes; the lower bound makes that "1 min", so "now" is kept
  // for a reset that has been reached.
  const total = Math.max(1, Math.round(ms / 60_000));
  const days = Math.floor(total / DAY_MINUTES);
  const hours = Math.floor((total % DAY_MINUTES) / 60);
  const minutes = total % 60;
  if (days > 0) return hours > 0 ? `${days} d ${hours} h` : `${days} d`;
  if (hours > 0) return minutes > 0 ? `${hours} h ${minutes} min` : `${hours} h`;
  return `${minutes} min`;
}
