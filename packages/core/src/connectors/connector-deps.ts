import type { ElicitationAnswer, ElicitationRequest } from "@velmora/protocol/interactions";
import type { McpServerConfig } from "@velmora/protocol/mcp";
import type { Clock } from "../clock.ts";
import type { BlobStore } from "../store/blob-store.ts";
import type { DialerDeps } from "./server-dialer.ts";
import type { SignInSecrets } from "./sign-in/sign-in-credentials.ts";

/** What the connectors of everybody, or those of one person, take from the rest of the backend. */
export interface McpManagerDeps {
  /** The configurations by name, read anew on every `sync`. */
  readonly servers: () => Readonly<Record<string, McpServerConfig>>;
  /** A desktop app's own backend, or a server. */
  readonly surface: "desktop" | "web";
  /** Whether such a server may run here; by default, programs only on a desktop. */
  readonly startable?: ((config: McpServerConfig) => boolean) | undefined;
  /** Fills references to secrets. */
  readonly secret: (id: string) => Promise<string | undefined>;
  /** Keeps the sign-ins. */
  readonly secrets: SignInSecrets;
  /** Under which id the sign-in of a connector is kept. */
  readonly signInSecret?: ((name: string) => string) | undefined;
  /** Fills references to environment variables. */
  readonly env: Readonly<Record<string, string | undefined>>;
  /** Leaves the variables of programs to the computer that runs them. */
  readonly deferEnv?: boolean | undefined;
  readonly blobs: Pick<BlobStore, "put">;
  readonly logger: {
    info(message: string): void;
    error(message: string): void;
  };
  /** Asks the person in that session. */
  readonly elicit: (
    sessionId: string,
    request: ElicitationRequest,
    signal: AbortSignal,
  ) => Promise<ElicitationAnswer>;
  readonly fetch: typeof fetch;
  readonly reach?: DialerDeps["reach"];
  /** More to say when a host can't be reached. */
  readonly unreachable?: ((host: string) => string | undefined) | undefined;
  readonly callTimeoutMs?: number | undefined;
  readonly probeTimeoutMs?: number | undefined;
  readonly clock?: Pick<Clock, "now" | "sleep"> | undefined;
}

/** The id of the secret that holds the sign-in of an admin's connector. */
export const oauthSecretId = (name: string) => `mcp-oauth:${name}`;
