import { useQuery } from "@tanstack/react-query";
import { chatGptPlanLabel, type PlanUsage } from "@velmora/protocol/models";
import type { ChatGptStatus } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export type ProviderType = ProviderConfig["type"];

/** How much of an allowance is spent, and when it is full again. */
export interface PlanWindow {
  readonly key: string;
  readonly name: string;
  /** More than 100 where use past the allowance is charged. */
  readonly usedPercent: number;
  readonly resetsAt: number | null;
}

export interface PlanUsageReading {
  readonly isLoading: boolean;
  readonly windows: readonly PlanWindow[];
  readonly plan: string | null;
  readonly service: "ChatGPT" | "Mistral Vibe";
  /** Use past the allowance is charged. */
  readonly overage: boolean;
  /** What to say while there are no windows. */
  readonly empty: string;
  /** When it was read; 0 before. */
  readonly now: number;
  readonly refresh: () => void;
}

/** Whether a provider is paid by a plan that tells how much of it is used. */
export const hasPlanUsage = (type: ProviderType | null) =>
  type === "chatgpt" || type === "mistral-vibe";

const WEEK = 10_080;

/** The state of the plan behind a provider. Without a plan nothing is asked. */
export function usePlanUsage(
  type: ProviderType | null,
  providerId: string | null | undefined,
  { poll = false } = {},
): PlanUsageReading {
  const fresh = { staleTime: 30_000, ...(poll && { refetchInterval: 60_000 }) };
  const chatGpt = useQuery({
    queryKey: queryKeys.chatgpt,
    queryFn: () => rpcClient.call("chatgpt.status", {}),
    enabled: type === "chatgpt",
    ...fresh,
  });
  const id = providerId ?? "";
  const vibe = useQuery({
    queryKey: queryKeys.planUsage(id),
    queryFn: () => rpcClient.call("providers.planUsage", { id }),
    enabled: type === "mistral-vibe" && id !== "",
    ...fresh,
  });

  if (type === "mistral-vibe") {
    return {
      isLoading: vibe.isLoading,
      windows: vibeWindows(vibe.data),
      plan: vibe.data?.plan ?? null,
      service: "Mistral Vibe",
      overage: vibe.data?.overage ?? false,
      empty: "Mistral doesn’t report this plan’s allowance to this key.",
      now: vibe.dataUpdatedAt,
      refresh: () => void vibe.refetch(),
    };
  }
  const status = type === "chatgpt" ? chatGpt.data : undefined;
  return {
    isLoading: chatGpt.isLoading,
    windows: chatGptWindows(status),
    plan: status?.plan ? chatGptPlanLabel(status.plan.toLowerCase()) : null,
    service: "ChatGPT",
    overage: false,
    empty: "ChatGPT reports your usage with each reply: it shows after the next message.",
    now: chatGpt.dataUpdatedAt,
    refresh: () => void chatGpt.refetch(),
  };
}

function vibeWindows(usage: PlanUsage | null | undefined): PlanWindow[] {
  if (!usage) return [];
  const { usedPercent, resetsAt } = usage;
  return [{ key: "month", name: "Monthly allowance", usedPercent, resetsAt }];
}

/** The larger plans still report a short window, which no longer holds them back. */
export function chatGptWindows(status: ChatGptStatus | undefined): PlanWindow[] {
  const isPro = status?.plan?.toLowerCase().startsWith("pro") ?? false;
  return [status?.limits?.primary, status?.limits?.secondary].flatMap((limit) => {
    if (!limit) return [];
    const { windowMinutes: minutes, usedPercent, resetsAt } = limit;
    if ((minutes !== null && minutes <= 0) || (isPro && minutes !== WEEK)) return [];
    const key = minutes === null ? "window" : String(minutes);
    return [{ key, name: planWindowLabel(minutes), usedPercent, resetsAt }];
  });
}

export function planWindowLabel(minutes: number | null): string {
  if (minutes === null || minutes <= 0) return "Usage limit";
  if (minutes === WEEK) return "Weekly limit";
  if (minutes % 1440 === 0) return `${minutes / 1440}-day limit`;
  return minutes % 60 === 0 ? `${minutes / 60}-hour limit` : `${minutes}-minute limit`;
}
