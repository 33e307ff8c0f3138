/*
 * Gathers facts about the app, its server, this window and the computer into one flat record.
 * `collectDiagnostics` settles the mode first, then asks the backend and the desktop bridge side
 * by side, each behind a deadline, and puts null, zero or an empty list where no answer came. RPC
 * answers pass through the shared query cache. Texts aren't scrubbed here: they leave together
 * with the private strings and app folders that the formatter needs for scrubbing them.
 */
import { APP } from "@velmora/protocol/app";
import type { DesktopBridge } from "@velmora/protocol/desktop-bridge";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { type CapturedError, getLastError } from "../last-error.ts";
import { desktopBridge, platform } from "../platform.ts";
import { queryClient } from "../query-client.ts";
import { queryKeys } from "../query-keys.ts";
import { rpcClient } from "../rpc-client.ts";
import { browserLabel } from "./browser-facts.ts";
import { withDeadline } from "./with-deadline.ts";

export type AppMode = "desktop-local" | "desktop-server" | "web";

/** What helps to find out why something goes wrong; null where nothing could be learned. */
export interface DiagnosticsFacts {
  readonly now: number;
  readonly appVersion: string;
  /**
   * Null in browsers, and when the desktop app didn't answer in time.
   */
  readonly packaged: boolean | null;
  readonly channel: string | null;
  readonly platform: string;
  readonly arch: string | null;
  readonly mode: AppMode;
  readonly serverAddress: string | null;
  /**
   * Null as well in "desktop-local" mode, where no separate server is reported.
   */
  readonly serverVersion: string | null;
  readonly shellVersion: string | null;
  readonly engineVersion: string | null;
  readonly browser: string | null;
  readonly screen: { readonly width: number; readonly height: number; readonly ratio: number };
  readonly theme: "light" | "dark";
  readonly features: {
    readonly providers: number;
    readonly imageProviders: number;
    readonly connectors: number;
    /** Null where this computer's apps can't be used. */
    readonly computerUse: boolean | null;
  };
  /**
   * One entry per enabled provider, so a type can repeat; the formatter merges repeats.
   */
  readonly providerTypes: readonly string[];
  readonly imageProviderTypes: readonly string[];
  /** The desktop app's log; null in browsers, which keep none. */
  readonly log: readonly string[] | null;
  readonly lastError: CapturedError | null;
  /**
   * Used with `appFolders` as options for `scrubForReport`, not printed themselves.
   */
  readonly privateStrings: readonly string[];
  readonly appFolders: readonly string[];
}

const DIAGNOSTICS_DEADLINE_MS = 1500;

/**
 * Turns a rejection or a wait beyond 1500 ms into null, so that one dead source can't hold up or
 * fail the whole collection.
 */
const orNull = <Result>(source: () => Promise<Result>) =>
  withDeadline(source, null, DIAGNOSTICS_DEADLINE_MS);
/** The same for what only the desktop app has. */
function ofDesktop<Result>(ask: (bridge: DesktopBridge) => Promise<Result>) {
  // In browsers this gives a plain null instead of a promise, which both `await` and `Promise.all`
  // accept.
  const bridge = desktopBridge;
  return bridge ? orNull(() => ask(bridge)) : null;
}

/**
 * Rejects when the call fails, so callers wrap it in a deadline of their own.
 */
export const appInfo = () =>
  queryClient.fetchQuery({
    queryKey: queryKeys.appInfo,
    queryFn: () => rpcClient.call("app.info", {}),
  });

/**
 * A connection that can't be read in time counts as "desktop-local", because only an explicit
 * "server" mode leads to the other branch.
 */
export async function appMode(): Promise<{ mode: AppMode; serverAddress: string | null }> {
  if (!desktopBridge) return { mode: "web", serverAddress: null };
  const connection = await ofDesktop((bridge) => bridge.connection.get());
  return connection?.mode === "server"
    ? { mode: "desktop-server", serverAddress: connection.serverUrl }
    : { mode: "desktop-local", serverAddress: null };
}

export const windowFacts = () => ({
  window: { width: innerWidth, height: innerHeight, ratio: devicePixelRatio || 1 },
  theme: document.documentElement.dataset.theme === "dark" ? ("dark" as const) : ("light" as const),
});

export async function collectDiagnostics(now = Date.now()): Promise<DiagnosticsFacts> {
  // Awaited before the rest, so on the desktop the worst case is two deadlines in a row, about 3
  // seconds.
  const { mode, serverAddress } = await appMode();
  const [info, snapshot, connectors, computer, updates, shell] = await Promise.all([
    orNull(appInfo),
    orNull(() =>
      queryClient.fetchQuery({
        queryKey: queryKeys.settings,
        queryFn: () => rpcClient.call("settings.get", {}),
      }),
    ),
    orNull(() =>
      queryClient.fetchQuery({
        queryKey: queryKeys.mcp,
        queryFn: () => rpcClient.call("mcp.status", {}),
        staleTime: 0,
      }),
    ),
    ofDesktop((bridge) => bridge.computer.status()),
    ofDesktop((bridge) => bridge.updates.status()),
    ofDesktop((bridge) => bridge.diagnostics.get(100)),
  ]);
  // People who don't manage the server get a reduced copy of its settings.
  const settings = snapshot?.effective as Partial<SettingsSchema> | undefined;
  // Providers that are switched off count nowhere: one enabled "ollama" and one disabled
  // "anthropic" give `["ollama"]` and a count of 1. The default covers settings that failed to
  // load or lack the list.
  const enabled = (providers: readonly { enabled: boolean; type: string }[] = []) =>
    providers.filter((provider) => provider.enabled).map(({ type }) => type);
  const providerTypes = enabled(settings?.providers);
  const imageProviderTypes = enabled(settings?.imageProviders);
  const { window: screen, theme } = windowFacts();
  return {
    now,
    appVersion: APP.version,
    packaged: shell?.packaged ?? null,
    channel: updates?.channel ?? null,
    platform,
    arch: shell?.arch ?? null,
    mode,
    serverAddress,
    serverVersion: mode === "desktop-local" ? null : (info?.version ?? null),
    shellVersion: shell?.shellVersion || null,
    engineVersion: shell?.engineVersion || null,
    browser: desktopBridge ? null : browserLabel(navigator.userAgent),
    screen,
    theme,
    features: {
      providers: providerTypes.length,
      imageProviders: imageProviderTypes.length,
      connectors: connectors?.length ?? 0,
      computerUse: computer?.available ? computer.settings.enabled : null,
    },
    providerTypes,
    imageProviderTypes,
    log: desktopBridge ? (shell?.log ?? []) : null,
    lastError: getLastError() ?? null,
    privateStrings: shell?.privateStrings ?? [],
    appFolders: shell?.appFolders ?? [],
  };
}
