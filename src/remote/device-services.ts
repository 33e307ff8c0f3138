/*
 * Answers a server's requests to this computer and starts the channels it asks for. `request`
 * gives one answer per call, while `start` gives a channel that goes on running. The scratch and
 * home checks ask `lending()` at the moment of use, so a withdrawn permission counts from the next
 * request. Started ssh, http and mcp channels are kept in a shared set, each with a question that
 * tells whether it is still lent. `lendingChanged` has to be called after a change of lending,
 * because that is what goes through the set and kills what was taken back.
 */
import { homedir } from "node:os";
import { sep } from "node:path";
import { importClaudeCode } from "@velmora/core/connectors/import-claude-code";
import type { HttpFetch } from "@velmora/core/http/follow-redirects";
import { arr, rec } from "@velmora/core/loose-values";
import { detectImageServers } from "@velmora/core/media/detect-image-servers";
import { detectLocalServers } from "@velmora/core/providers/registry/detect-local-servers";
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import { sshConfigHosts } from "@velmora/core/workspaces/ssh/ssh-config-hosts";
import { APP } from "@velmora/protocol/app";
import type { DeviceLending, DeviceService } from "@velmora/protocol/device-lending";
import { DEVICE_LINK_PROTOCOL, type DeviceHello } from "@velmora/protocol/device-link";
import type { DeviceRequest } from "@velmora/protocol/device-request";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { z } from "zod";
import { LentAddresses } from "./addresses/lent-addresses.ts";
import { homeFs } from "./home/home-fs.ts";
import { scanHome } from "./home/scan-home.ts";
import { watchHome } from "./home/watch-home.ts";
import { LentConnectors } from "./programs/lent-connectors.ts";
import { LentSsh } from "./programs/lent-ssh.ts";
import { Refusal } from "./refusal.ts";
import { createScratch, scratchEnvOf } from "./scratch-folders.ts";

/**
 * Two minutes: with `allowImport` called at 1_000_000, an import at 1_120_000 still passes and one
 * at 1_120_001 is refused.
 */
const IMPORT_WINDOW_MS = 120_000;
const MAX_INSTALLS = 8;

type Params = Readonly<Record<string, unknown>>;

export interface DeviceServicesOptions {
  /** By this name the person knows this computer. */
  readonly deviceName: string;
  /** What the person lends the server now: read anew for every check. */
  readonly lending: () => Promise<DeviceLending>;
  readonly scratchDir: string;
  /** The runner builds for SSH hosts. */
  readonly runnerDir: string | null;
  readonly ssh: string;
  readonly sshDir: string;
  /**
   * Asked again for each import, and only once the import window has been found open.
   */
  readonly trustedFolders: () => Promise<readonly string[]>;
  /** Uses this computer's screen, mouse and keyboard, as far as its person lets the session. */
  readonly computer?: (sessionId: string, method: string, params: Params) => Promise<unknown>;
  /**
   * Without it, "browser" is left out of the announced services and a browser request fails with
   * an "unsupported" refusal. `computer` works the same way.
   */
  readonly browser?: (method: string, params: Params) => Promise<unknown>;
  readonly home?: string;
  readonly fetch: HttpFetch;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly now: () => number;
}

/** What this computer does for the server. Whatever isn't lent fails with a `Refusal`. */
export interface DeviceServices {
  readonly services: readonly DeviceService[];
  hello(): Promise<DeviceHello>;
  /** The person is about to import connectors, which the server may read for a moment. */
  allowImport(): void;
  /** Ends what runs and isn't lent any more. */
  lendingChanged(): Promise<void>;
  watchHome(onChange: () => void): () => void;
  /** What a runner needs in one of the lent scratch folders; null for any other folder. */
  scratchEnv(folder: string): Promise<Record<string, string> | null>;
  request(request: DeviceRequest): Promise<unknown>;
  start(start: DeviceStart, log: (line: string) => void): Promise<LineChannel>;
}

export function deviceServices(options: DeviceServicesOptions): DeviceServices {
  const { deviceName, lending, scratchDir, computer, browser, fetch, now } = options;
  const { home = homedir() } = options;
  const addresses = new LentAddresses(options);
  const ssh = new LentSsh(options);
  const connectors = new LentConnectors({ ...options, home });
  // Holds a channel from the moment it has begun until its `closed` settles.
  const running = new Set<Running>();
  // Zero lies in the past for a clock that counts from 1970, so imports are refused until
  // `allowImport` has been called.
  let importEnd = 0;

  const services: readonly DeviceService[] = [
    ...(["runner", "scratch", "ssh", "http", "ws", "mcp", "home"] as const),
    ...(computer ? (["computer"] as const) : []),
    ...(browser ? (["browser"] as const) : []),
  ];
  // Returns quietly when lent and throws otherwise, so callers must await it before they touch the
  // disk.
  const assertScratch = async () => {
    if ((await lending()).scratch) return;
    throw new Refusal(
      "refused",
      `Sessions without a folder aren't allowed on ${deviceName}: allow them in the desktop app there.`,
    );
  };
  const assertHome = async () => {
    if ((await lending()).home) return;
    throw new Refusal(
      "refused",
      `${deviceName} doesn't share the config in its home folder: allow it in the desktop app there.`,
    );
  };
  // Needs no await, as it depends on the clock and `importEnd` alone. The window isn't used up by
  // an import: several may run until it ends.
  const assertImport = () => {
    if (now() <= importEnd) return;
    throw new Refusal(
      "refused",
      `Open "Import from Claude Code" in the desktop app on ${deviceName} to import from there.`,
    );
  };

  return {
    services,
    async hello() {
      // Asked before the answer is put together, since this wait would otherwise come after the
      // lending was read and could make it stale.
      const browserInstalls = await installsOf(browser);
      return {
        protocol: DEVICE_LINK_PROTOCOL,
        app: APP.version,
        services: [...services],
        // Last, so that no older one is told after a newer.
        lending: await lending(),
        home,
        sep: sep === "\\" ? "\\" : "/",
        os: process.platform,
        arch: process.arch,
        ...(browserInstalls.length > 0 && { browserInstalls }),
      };
    },
    allowImport() {
      // Calling again while the window is open starts the two minutes anew from now; the times
      // don't add up.
      importEnd = now() + IMPORT_WINDOW_MS;
    },
    async lendingChanged() {
      // The set is copied into an array first, so channels that close and remove themselves during
      // the checks don't disturb the walk.
      await Promise.all([addresses.recheck(), ...[...running].map(endTakenBack)]);
    },
    watchHome: (onChange) => watchHome(home, onChange),
    async scratchEnv(folder) {
      // Lending is asked first: a folder that does lie in the scratch folders also gives null
      // while scratch isn't lent.
      return (await lending()).scratch ? scratchEnvOf(scratchDir, folder) : null;
    },
    async request(request) {
      switch (request.op) {
        case "scratch.create":
          await assertScratch();
          return { root: await createScratch(scratchDir, request.user, request.name) };
        case "ssh.hosts":
          return sshConfigHosts(home);
        case "ssh.probe":
          return ssh.probe(request.connection, request.answers);
        case "ssh.test":
          return ssh.test(request.connection, request.answers);
        case "providers.detect":
          return detectLocalServers(fetch);
        case "images.detect":
          return detectImageServers(fetch);
        case "computer":
          // What the server sent as params is of unknown shape, so it goes through `rec` to be
          // handed on as a record.
          if (computer) return computer(request.sessionId, request.method, rec(request.params));
          throw new Refusal("unsupported", `${deviceName}'s desktop app can't use the computer.`);
        case "browser":
          if (browser) return browser(request.method, rec(request.params));
          throw new Refusal(
            "unsupported",
            `${deviceName}'s desktop app has no browser extension connection (Velmora for Chrome or Velmora for Firefox).`,
          );
        case "home.scan":
          await assertHome();
          return scanHome(home);
        case "home.read":
          // Both checks are needed: this one asks whether the home folder is shared at all, and
          // `homeFs` then decides about the single path.
          await assertHome();
          return homeFs(home).read(request.path);
        case "mcp.import":
          // This depends on the import window and not on `lending().home`, so an import can work
          // while the home folder isn't shared.
          assertImport();
          return importClaudeCode(home, await options.trustedFolders());
      }
    },
    async start(start, log) {
      // Takes the promise of a channel that is already beginning. If that fails, the error goes to
      // the caller and nothing is added to `running`.
      const started = async (begun: Promise<LineChannel>, isLent: Running["isLent"]) => {
        const channel = await begun;
        const entry = { channel, isLent };
        // Added before the check below, so that a `lendingChanged` that comes during that check
        // finds the entry too.
        running.add(entry);
        void channel.closed.then(() => running.delete(entry));
        // It may have taken minutes to begin, and been taken back since.
        await endTakenBack(entry);
        // A channel that was just killed is returned as well; the caller learns of its end from
        // the channel itself.
        return channel;
      };
      switch (start.kind) {
        case "ssh":
          return started(ssh.runner(start, log), () => ssh.isLent(start.connection));
        case "http":
          return started(addresses.http(start), () => addresses.isLent(start));
        case "ws":
          return addresses.ws(start);
        case "mcp":
          return started(connectors.start(start, log), () => connectors.isLent(start));
      }
    },
  };
}

/** What goes on for the server until it isn't lent any more. */
interface Running {
  readonly channel: LineChannel;
  /**
   * Asked again at each check, so it must look at the lending of that moment and not at an answer
   * kept from the start.
   */
  readonly isLent: () => Promise<boolean>;
}

/**
 * Killing doesn't remove the entry from `running`; that happens when the channel's `closed`
 * resolves.
 */
async function endTakenBack({ channel, isLent }: Running): Promise<void> {
  if (!(await isLent())) channel.kill();
}

/** The browser extensions that are connected to this computer's app. */
async function installsOf(browser: DeviceServicesOptions["browser"]): Promise<string[]> {
  // A failed status call becomes null here, so trouble with the browser can't make the whole
  // `hello` fail.
  const status = await browser?.("status", {}).catch(() => null);
  const ids = arr(rec(status).installIds);
  // Ids that aren't GUIDs become empty arrays, which `flatMap` drops. The cut comes after that, so
  // with three bad ids followed by nine good ones, the first eight good ones are kept.
  return ids.flatMap((id) => z.guid().safeParse(id).data ?? []).slice(0, MAX_INSTALLS);
}
