import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { BackendPlatform } from "@velmora/core/backend/backend-platform";
import { type Backend, createBackend } from "@velmora/core/backend/create-backend";
import { type ModelServer, startModelServer } from "@velmora/testkit/model-server/model-server";
import { buildRunner } from "../../packages/runner/scripts/build.ts";
import { liveIn, modelRules, models } from "./data/lived-in.ts";
import { writePast } from "./data/past.ts";
import { invitePeople, PASSWORD } from "./data/people.ts";
import { openWindow } from "./open-window.ts";
import { builtPages, type Pages } from "./pages.ts";
import { startWebHost } from "./web-host.ts";

export const ADMIN = { username: "ada", name: "Ada Lovelace", password: PASSWORD };

export interface StandOptions {
  /** Nobody has set it up yet. */
  readonly empty?: boolean;
  /** So many conversations more, without a word in them. */
  readonly sessions?: number | undefined;
  readonly port?: number;
  /** By default the build. */
  readonly pages?: Pages;
  readonly platform?: Partial<BackendPlatform>;
}

export interface Stand {
  /** The page's address, without a path. */
  readonly origin: string;
  readonly backend: Backend;
  readonly models: ModelServer;
  /** The token of a new sign-in, for the browser's cookie or for `openWindow`. */
  signIn(username?: string): string;
  close(): Promise<void>;
}

/**
 * The whole system with a scripted outside world, in a folder of its own: a server with people who have
 * worked with it, folders of this computer and a model that answers.
 */
export async function startStand({
  empty = false,
  sessions,
  port,
  pages,
  platform,
}: StandOptions = {}): Promise<Stand> {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "velmora-stand-")));
  const [runnerDir, dataDir] = [join(folder, "runners"), join(folder, "data")];
  const server = await startModelServer({ models, rules: modelRules });
  const [, shown] = await Promise.all([buildRunner(runnerDir), pages ?? builtPages()]);
  const backend = await createBackend({
    // Only a desktop app's backend opens folders of its own computer; the token makes it a server.
    surface: "desktop",
    setupToken: SETUP_TOKEN,
    configDir: folder,
    dataDir,
    cipher: { encrypt: async (text) => text, decrypt: async (text) => text },
    env: { ...process.env, HOME: folder },
    logger: { info: () => {}, error: (message, error) => console.error(message, error) },
    runnerDir,
    serverUpdates: null,
    ...platform,
  });
  const host = await startWebHost(backend, { pages: shown, port });

  if (!empty) {
    const admin = openWindow(backend);
    await admin.call("auth.setup", { ...ADMIN, setupToken: SETUP_TOKEN, clientKind: "web" });
    await admin.call("providers.save", {
      id: "local",
      type: "openai-compatible",
      name: "Our own server",
      baseUrl: server.url("openai-compatible"),
      parallelRequests: 32,
    });
    const { id: userId } = await admin.call("account.get", {});
    const [ages] = await Promise.all([liveIn(admin, folder), invitePeople(backend, admin)]);
    await writePast(dataDir, ages, { userId, more: sessions });
    admin.close();
  }

  return {
    origin: host.origin,
    backend,
    models: server,
    signIn: (username = ADMIN.username) => {
      const person = backend.accounts.list().find((user) => user.username === username);
      if (!person) throw new Error(`Nobody is called ${username}.`);
      return backend.accounts.startSession(person.id, { clientKind: "web" }).token;
    },
    async close() {
      await host.close();
      await backend.dispose();
      await server.close();
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

export const SETUP_TOKEN = "let-me-in";
