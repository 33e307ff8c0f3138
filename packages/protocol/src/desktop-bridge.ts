/** What the desktop app offers its windows. A page finds it as `velmoraDesktop`; browsers have none. */
import type { BrowserStatus } from "./browser-status.ts";
import type { AppTier, ComputerApp, ComputerSettings, ComputerStatus } from "./computer.ts";
import type { Connection, FoundServer, LinkProblem } from "./connection.ts";
import type { BrowserGuest } from "./desktop-guest.ts";
import type { SpeechAvailability, SpeechStart, SpeechUpdate } from "./desktop-speech.ts";
import type { UpdateStatus } from "./desktop-updates.ts";
import type { DeviceLending } from "./device-lending.ts";
import type { DeviceInfo } from "./device-link.ts";
import type { LendingChange } from "./lending-change.ts";
import type { ReportSystem } from "./report-diagnostics.ts";
import type { UpdateChannel } from "./server-updates.ts";
import type { ShortcutPrefs } from "./shortcuts.ts";

/** Ends the listening. */
type Stop = () => void;

export interface DesktopBridge {
  readonly platform: "darwin" | "win32" | "linux";
  /** This computer, as servers know it. */
  readonly device: DeviceInfo;
  /** The system's clock; null when it doesn't say. */
  readonly hourCycle: "h12" | "h23" | null;
  readonly addresses: {
    /** A stored file is at this address followed by its SHA-256. */
    readonly blobs: string;
    /** The sandboxed pages are below this address. */
    readonly sandboxed: string;
  };

  /** Asks for a port to the backend, which comes as a window message of the type `BACKEND_PORT`. */
  connect(): void;
  focusWindow(): void;
  /** For routes like `#/code/ID`, also with `?solo=1`. */
  openWindow(hash: string): Promise<true>;
  openLiveView(sessionId: string): Promise<true>;
  /** The command that the person picked in the application menu. */
  onMenu(handler: (command: MenuCommand) => void): Stop;
  setTheme(theme: "light" | "dark"): void;
  /** The application menu shows and takes the person's keys. */
  setShortcuts(changes: ShortcutPrefs): void;
  openExternal(url: string): void;

  readonly connection: {
    get(): Promise<{
      readonly mode: "local" | "server" | null;
      readonly serverUrl: string | null;
    }>;
    /** Null while the server is reached. */
    problem(): Promise<LinkProblem | null>;
    onProblem(handler: (problem: LinkProblem | null) => void): Stop;
    openNetworkSettings(): Promise<void>;
    /** Every window reloads then. Fails with the sentence that says why it can't be. */
    set(choice: Connection): Promise<void>;
    check(choice: Connection): Promise<void>;
    reset(): Promise<void>;
  };
  readonly discovery: {
    scan(found: (server: FoundServer) => void): Promise<readonly FoundServer[]>;
  };
  readonly session: {
    /** A sign-in that can't be stored lasts until the app quits. */
    save(token: string): Promise<{ readonly remembered: boolean }>;
    relink(): Promise<void>;
    clear(): Promise<void>;
  };
  readonly identities: {
    connect(provider: { readonly id: string; readonly name: string }): Promise<IdentityOutcome>;
  };
  readonly lock: {
    canUseSystem(): Promise<boolean>;
    removeWithSystem(): Promise<"removed" | "cancelled" | "unavailable">;
  };
  readonly folders: {
    /** The folder that the person chose, or the top folder of its repository. */
    pick(): Promise<string | null>;
    /** Returns the folder that is trusted, which may be the repository's. */
    trust(path: string): Promise<string>;
  };
  readonly files: {
    reveal(path: string): Promise<boolean>;
    openIn(editor: "cursor" | "vscode", path: string): Promise<boolean>;
    pickKey(): Promise<string | null>;
    saveBlob(sha256: string, name: string): Promise<boolean>;
  };
  readonly updates: {
    status(): Promise<UpdateStatus>;
    check(): Promise<void>;
    setChannel(channel: UpdateChannel): Promise<void>;
    setAutomatic(on: boolean): Promise<void>;
    download(): Promise<void>;
    install(): Promise<void>;
    onStatus(handler: (status: UpdateStatus) => void): Stop;
  };
  readonly system: {
    get(): Promise<{ readonly openAtLogin: boolean; readonly dataFolder: string }>;
    setOpenAtLogin(on: boolean): Promise<boolean>;
    showDataFolder(): Promise<void>;
  };
  readonly diagnostics: {
    /** With so many of the log's last lines, 100 unless told otherwise. */
    get(lines?: number): Promise<DesktopDiagnostics>;
  };
  readonly reports: {
    system(): Promise<ReportSystem>;
    capture(): Promise<WindowPicture | null>;
  };
  readonly keepAwake: {
    /** The sessions for which this window keeps the computer awake. */
    set(sessionIds: readonly string[]): void;
  };
  readonly browser: {
    /** Opens a tab of the Browser pane. */
    createGuest(url: string): Promise<BrowserGuest>;
    onOpen(handler: (event: { webContentsId: number; url: string }) => void): Stop;
    onDownloadBlocked(handler: (event: { webContentsId: number; filename: string }) => void): Stop;
    /** The page's icon as a `data:` address. */
    favicon(url: string): Promise<string | null>;
    /** The origin of a workspace's own pages in this window. */
    serve(workspaceId: string): Promise<string>;
    /** Answers with the file in base64. */
    setFileReader(
      read: (file: { workspaceId: string; path: string }) => Promise<string | null>,
    ): void;
  };
  /** What this computer lends its server; null without one. */
  readonly lending: {
    get(): Promise<DeviceLending | null>;
    change(change: LendingChange): Promise<DeviceLending | null>;
    allowImport(): Promise<void>;
  };
  readonly microphone: {
    ask(): Promise<boolean>;
    openSettings(): Promise<void>;
  };
  readonly speech: {
    available(): Promise<SpeechAvailability>;
    start(language: string): Promise<SpeechStart>;
    /** Sound as 16-bit samples, 16,000 a second. */
    audio(id: number, bytes: Uint8Array): void;
    stop(id: number): Promise<string>;
    cancel(id: number): void;
    onUpdate(handler: (update: SpeechUpdate) => void): Stop;
  };
  readonly browserExtension: {
    status(): Promise<BrowserStatus & { readonly extensionDir: string }>;
    reveal(): Promise<void>;
  };
  readonly computer: {
    status(): Promise<ComputerStatus>;
    settings(patch: ComputerSettingsPatch): Promise<ComputerSettings>;
    deny(app: ComputerApp): Promise<void>;
    undeny(id: string): Promise<void>;
    revoke(grant: { readonly backend: string; readonly id: string }): Promise<void>;
    apps(query?: string): Promise<readonly ComputerApp[]>;
    grant(
      grant: ComputerSession & {
        readonly grants: readonly { readonly id: string; readonly tier: AppTier }[];
        readonly always: boolean;
      },
    ): Promise<void>;
    allowControl(session: ComputerSession & { readonly always: boolean }): Promise<void>;
    stop(session: ComputerSession): Promise<void>;
    requestPermission(kind: ComputerPermission): Promise<ComputerStatus>;
    openPermissionSettings(kind: ComputerPermission): Promise<void>;
    onChanged(handler: () => void): Stop;
  };
}

/** The `type` of the window message that brings a port to the backend. */
export const BACKEND_PORT = "velmora:backend-port";

/**
 * The last message of such a port, when the backend has gone: browsers tell a page nothing of a port whose
 * other end was closed.
 */
export const PORT_CLOSED = "velmora:port-closed";

export type MenuCommand =
  | "settings"
  | "new-chat"
  | "new-temporary-chat"
  | "join-coop"
  | "lock"
  | "toggle-sidebar"
  | "command-palette"
  | "report-issue"
  | "request-feature";

export type IdentityOutcome =
  | { readonly status: "connected" }
  | { readonly status: "failed"; readonly code?: string; readonly message?: string }
  | { readonly status: "cancelled" };

export interface DesktopDiagnostics {
  readonly arch: string;
  readonly shellVersion: string;
  readonly engineVersion: string;
  readonly packaged: boolean;
  readonly log: readonly string[];
  /** Texts and folders that nobody else should see. */
  readonly privateStrings: readonly string[];
  readonly appFolders: readonly string[];
}

export interface WindowPicture {
  readonly mime: "image/png";
  readonly dataBase64: string;
  readonly width: number;
  readonly height: number;
}

export type ComputerSettingsPatch = Partial<
  Pick<ComputerSettings, "enabled" | "mode" | "unhideOnFinish" | "moveAway">
>;

export type ComputerPermission = "accessibility" | "screenRecording";

export interface ComputerSession {
  /** `THIS_COMPUTER`, or the server's address. */
  readonly backend: string;
  readonly sessionId: string;
}
