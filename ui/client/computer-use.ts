import { useQuery } from "@tanstack/react-query";
import { useEffect } from "react";
import { desktopBridge } from "./platform.ts";
import { queryClient } from "./query-client.ts";

const computerStatusKey = ["computerStatus"];

const markStale = () => queryClient.invalidateQueries({ queryKey: computerStatusKey });

/** What this computer lets the agent do with its screen; nothing where no desktop app could let it. */
export function useComputerStatus() {
  const computer = desktopBridge?.computer;
  useEffect(() => desktopBridge?.computer?.onChanged(() => void markStale()), []);
  return useQuery({
    queryKey: computerStatusKey,
    queryFn: () => computer?.status() ?? null,
    enabled: computer !== undefined,
    // People grant permissions in their system's own settings, and come back.
    refetchOnWindowFocus: "always",
  }).data;
}

/** Runs an action that changes what the status says. */
export async function refreshComputerAfter<Result>(action: () => Promise<Result>): Promise<Result> {
  const result = await action();
  await markStale();
  return result;
}

interface AskedComputer {
  readonly deviceId: string;
  readonly name: string;
}

type DesktopConnection = { mode: "local" | "server" | null; serverUrl: string | null } | null;

const askedComputer = (input: unknown) =>
  (input as { computer?: AskedComputer } | null)?.computer ?? null;

/** Under which name this window may allow what is asked; null when another computer has to. */
export function computerGrantTarget(
  input: unknown,
  connection: DesktopConnection | undefined,
): string | null {
  if (!desktopBridge?.computer || !connection) return null;
  const asked = askedComputer(input)?.deviceId;
  if (connection.mode === "local") return !asked || asked === "local" ? "local" : null;
  return !asked || asked === desktopBridge.device.id ? connection.serverUrl : null;
}

/** The computer that is asked for, when it isn't this one. */
export function otherComputerOf(
  input: unknown,
  connection: DesktopConnection | undefined,
): AskedComputer | null {
  const asked = askedComputer(input);
  const isThisOne =
    asked?.deviceId === "local"
      ? connection?.mode === "local"
      : asked?.deviceId === desktopBridge?.device.id;
  return isThisOne ? null : asked;
}
