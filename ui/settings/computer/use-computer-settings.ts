/*
 * Bundles the computer settings' bridge calls so that each runs the same way, refreshed by
 * `refreshComputerAfter` and with its failure reported through one `error`.
 */
import type { ComputerApp } from "@velmora/protocol/computer";
import type { ComputerSettingsPatch } from "@velmora/protocol/desktop-bridge";
import { refreshComputerAfter } from "../../client/computer-use.ts";
import { desktopBridge } from "../../client/platform.ts";
import { useActionError } from "../../client/use-action-error.ts";

export type ComputerSettingsActions = ReturnType<typeof useComputerSettings>;

/** The changes that the page makes; they share one line for what went wrong. */
export function useComputerSettings() {
  const { error, run } = useActionError();
  const computer = desktopBridge?.computer;
  // The async wrapper turns the undefined of a missing bridge, or a synchronous throw, into a
  // promise for `refreshComputerAfter`.
  const act = (action: () => Promise<unknown> | undefined) =>
    run(() => refreshComputerAfter(async () => action()));
  return {
    error,
    change: (patch: ComputerSettingsPatch) => act(() => computer?.settings(patch)),
    deny: (app: ComputerApp) => act(() => computer?.deny(app)),
    undeny: (id: string) => act(() => computer?.undeny(id)),
    // Callers give only the id; the backend is fixed to `local`.
    revoke: (id: string) => act(() => computer?.revoke({ backend: "local", id })),
  };
}
