import type { SecretCipher } from "../secrets/secret-store.ts";
import type { ServerUpdates } from "../updates/server-updates.ts";

/** What the process that hosts the backend gives it: where it runs, and what only the host can do. */
export interface BackendPlatform {
  /** A desktop app's own backend, or a server. */
  readonly surface: "desktop" | "web";
  readonly configDir: string;
  readonly dataDir: string;
  readonly cipher: SecretCipher;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly logger: Logger;
  /** Replaces every HTTP client that the backend makes. */
  readonly fetch?: typeof fetch;
  /** For result pages of search engines that only answer browsers. */
  readonly webFetch?: typeof fetch;
  /** The folder of the runner builds, without which folders on this computer can't be opened. */
  readonly runnerDir?: string;
  /** What the first account's maker has to show; a backend with one isn't `isLocal`. */
  readonly setupToken?: string;
  /** Present where the backend may share itself on the local network. */
  readonly share?: { readonly uiDir: string | null };
  /** Told of each folder on this computer that becomes a workspace. */
  readonly folderTrusted?: (root: string) => void;
  /** Told which sessions have guests who may come back at any time. */
  readonly coopAwake?: (sessionIds: readonly string[]) => void;
  /** The person's web browser, through its extension. */
  readonly browser?: {
    call(method: string, params: Readonly<Record<string, unknown>>): Promise<unknown>;
  };
  /** The screen, mouse and keyboard of this computer. */
  readonly computer?: ComputerPlatform;
  /** Takes the place of what a server would use itself; with null it has no updates. */
  readonly serverUpdates?: ServerUpdates | null;
}

export interface Logger {
  info(message: string, data?: unknown): void;
  error(message: string, error?: unknown): void;
}

export interface ComputerPlatform {
  available(): Promise<boolean>;
  call(
    sessionId: string,
    method: string,
    params: Readonly<Record<string, unknown>>,
  ): Promise<unknown>;
  onEvent(listener: (sessionId: string, event: { readonly type: string }) => void): () => void;
  name?(): string;
}

/** The desktop app's own backend, with its one owner, whose windows sign in without a password. */
export function isLocal({ surface, setupToken }: BackendPlatform): boolean {
  return surface === "desktop" && setupToken === undefined;
}
