/*
 * Builds a complete backend in a fresh temporary folder and attaches clients whose incoming events
 * pile up in arrays for a test to read. A test usually calls `signUp`, hands the token to
 * `connect`, acts on `services`, and then looks at `events` and `errors`. `end` has to come last,
 * as it takes down the services and their folder.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { isNotification } from "@velmora/protocol/rpc/jsonrpc";
import type { BackendPlatform } from "./backend-platform.ts";
import { type ClientOptions, connectClient } from "./clients/connect-client.ts";
import type { Connection } from "./clients/connection.ts";
import { buildServices } from "./create-backend.ts";
import { dispose } from "./dispose.ts";
import type { Services } from "./services.ts";

export interface TrialServices {
  readonly services: Services;
  /** What failed in the background. */
  readonly errors: string[];
  /** Makes an account and gives the token of a sign-in. */
  signUp(name: string): Promise<string>;
  connect(options: Partial<ClientOptions>): TrialClient;
  end(): Promise<void>;
}

export interface TrialClient {
  readonly connection: Connection;
  /** The events that reached the client. */
  readonly events: { readonly name: string; readonly payload: unknown }[];
  close(): void;
}

/** For tests: the services of a backend with a folder of its own, and clients that only listen. */
export async function trialServices(given: Partial<BackendPlatform> = {}): Promise<TrialServices> {
  const folder = mkdtempSync(join(tmpdir(), "velmora-"));
  const errors: string[] = [];
  // The given values are spread last and win over these defaults: `{ surface: "web" }` replaces
  // "desktop".
  const { services } = await buildServices({
    surface: "desktop",
    configDir: folder,
    dataDir: join(folder, "data"),
    cipher: { encrypt: async (text) => text, decrypt: async (text) => text },
    env: {},
    logger: { info: () => {}, error: (message, error) => errors.push(`${message}: ${error}`) },
    ...given,
  });

  const connect = (options: Partial<ClientOptions>): TrialClient => {
    const events: TrialClient["events"] = [];
    const send = (message: unknown) => {
      // Only notifications are kept; any other message to the client is dropped.
      if (isNotification(message)) events.push({ name: message.method, payload: message.params });
    };
    // The listener for incoming messages is never stored, so nothing can be sent to the backend
    // over this transport.
    const transport = { send, onMessage: () => () => {} };
    const client = { clientKind: "desktop" } as const;
    const close = connectClient(services, {}, transport, { client, ...options });
    // `connectClient` gives back only the closing function, so the new connection is taken from
    // the end of the collection, which relies on the newest being last.
    const connection = [...services.connections].at(-1);
    if (!connection) throw new Error("The client wasn’t connected.");
    return { connection, events, close };
  };

  return {
    services,
    errors,
    connect,
    signUp: async (name) => {
      const client = { clientKind: "desktop" } as const;
      const { accounts } = services;
      // The first account has to go through the setup; later ones are inserted directly as plain
      // users and get a session at once.
      if (accounts.setupRequired()) return (await accounts.setupLocal(name, client)).token;
      const passwordHash = "";
      const user = accounts.insertUser({ username: name, name, role: "user", passwordHash });
      return accounts.startSession(user.id, client).token;
    },
    // The services are disposed of first, since their data lies in the folder that is then
    // removed.
    end: async () => {
      await dispose(services);
      rmSync(folder, { recursive: true });
    },
  };
}
