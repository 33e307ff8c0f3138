import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { BackendPlatform } from "@velmora/core/backend/backend-platform";
import { type Backend, createBackend } from "@velmora/core/backend/create-backend";
import { type ModelServer, startModelServer } from "@velmora/testkit/model-server/model-server";
import { buildRunner } from "../../packages/runner/scripts/build.ts";
import { browserDoor } from "./browser-door.ts";
import { liveIn, modelRules, models } from "./data/lived-in.ts";
import { writePast } from "./data/past.ts";
import { invitePeople, PASSWORD } from "./data/people.ts";
import { BRIDGE_SCRIPT, desktopDoor } from "./desktop/desktop-door.ts";
import { DesktopShell } from "./desktop/desktop-shell.ts";
import { openWindow, type Window } from "./open-window.ts";
import { builtPages, type MakePages } from "./pages.ts";
import { openStudio, type Studio } from "./studio/studio.ts";
import { startWebHost } from "./web-host.ts";

export const ADMIN = { username: "ada", name: "Ada Lovelace", password: PASSWORD };
export const SETUP_TOKEN = "let-me-in";

export interface StandOptions {
  /** "full": people have worked with it; "none": only the admin is there; "new": nobody set it up. */
  readonly past?: "full" | "none" | "new";
  /** So many conversations more, without a word in them. */
  readonly sessions?: number | undefined;
  /** Servers that make pictures, clips and sounds; they are always there with a "full" past. */
  readonly studio?: boolean | undefined;
  /**
   * Pages are windows of a desktop app with its own backend, instead of a server's; with the surface
   * "web" of an app that is signed in to a server.
   */
  readonly desktop?: boolean | undefined;
  readonly port?: number | undefined;
  /** Over which its people work with those of other stands. */
  readonly relayUrl?: string | undefined;
  readonly pages?: MakePages;
  readonly platform?: Partial<BackendPlatform>;
}

export interface Stand {
  /** The page's address, without a path. */
  readonly origin: string;
  /** Changes with each restart. */
  readonly backend: Backend;
  readonly models: ModelServer;
  readonly studio: Studio | undefined;
  /** Of the desktop app whose windows the pages are. */
  readonly shell: DesktopShell;
  /** The token of a new sign-in, for the browser's cookie or for `openWindow`. */
  signIn(username?: string): string;
  /** Ends the backend; every page loses its connection. */
  stop(): Promise<void>;
  /** Starts it again with what it had stored. */
  start(): Promise<void>;
  close(): Promise<void>;
}

/**
 * The whole system with a scripted outside world, in a folder of its own: a backend with people who have
 * worked with it, folders of this computer and a model that answers.
 */
export async function startStand({
  past = "full",
  studio: hasStudio = past === "full",
  sessions,
  desktop = false,
  port,
  relayUrl,
  pages: makePages = builtPages,
  platform,
}: StandOptions = {}): Promise<Stand> {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "velmora-stand-")));
  const isLocal = desktop && platform?.surface !== "web";
  const [runnerDir, dataDir] = [join(folder, "runners"), join(folder, "data")];
  const server = await startModelServer({ models, rules: modelRules });
  const [pages] = await Promise.all([
    makePages(desktop ? BRIDGE_SCRIPT : undefined),
    buildRunner(runnerDir),
  ]);

  const startBackend = () =>
    createBackend({
      // Only a desktop app's backend opens folders of its own computer; the token makes it a server.
      surface: "desktop",
      ...(!isLocal && { setupToken: SETUP_TOKEN }),
      configDir: folder,
      dataDir,
      cipher: { encrypt: async (text) => text, decrypt: async (text) => text },
      env: { ...process.env, HOME: folder, ...(relayUrl && { VELMORA_COOP_RELAY: relayUrl }) },
      logger: { info: () => {}, error: (message, error) => console.error(message, error) },
      runnerDir,
      serverUpdates: null,
      ...platform,
    });
  let backend = await startBackend();
  let isRunning = true;

  const shell = new DesktopShell(folder, { isLocal });
  const host = await startWebHost({
    backend: () => (isRunning ? backend : null),
    door: desktop ? await desktopDoor(shell) : browserDoor(() => backend),
    pages,
    port,
  });

  const signIn = (username?: string) => {
    const people = backend.accounts.list();
    const person = username ? people.find((user) => user.username === username) : people[0];
    if (!person) throw new Error(`Nobody is called ${username}.`);
    const client = { clientKind: desktop ? "desktop" : "web" } as const;
    return backend.accounts.startSession(person.id, client).token;
  };

  let studio: Studio | undefined;
  if (past !== "new") {
    const admin = openWindow(backend, { client: { clientKind: "desktop" } });
    await setUp(admin, isLocal, server);
    if (hasStudio) studio = await openStudio(admin);
    if (past === "full") {
      const { id: userId } = await admin.call("account.get", {});
      const others = desktop ? undefined : invitePeople(backend, admin);
      const [ages] = await Promise.all([liveIn(admin, folder), others]);
      await writePast(dataDir, ages, { userId, more: sessions });
    }
    admin.close();
    shell.token = signIn();
  }

  const stop = async () => {
    isRunning = false;
    host.disconnect();
    await backend.dispose();
  };
  return {
    origin: host.origin,
    get backend() {
      return backend;
    },
    models: server,
    studio,
    shell,
    signIn,
    stop,
    async start() {
      backend = await startBackend();
      isRunning = true;
    },
    async close() {
      await host.close();
      if (isRunning) await stop();
      await Promise.all([server.close(), studio?.close()]);
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

async function setUp(admin: Window, isLocal: boolean, server: ModelServer): Promise<void> {
  const clientKind = "desktop";
  if (isLocal) await admin.call("auth.setupLocal", { name: ADMIN.name, clientKind });
  else await admin.call("auth.setup", { ...ADMIN, setupToken: SETUP_TOKEN, clientKind });
  await admin.call("providers.save", {
    id: "local",
    type: "openai-compatible",
    name: "Our own server",
    baseUrl: server.url("openai-compatible"),
    parallelRequests: 32,
  });
}
