/*
 * Plays the desktop shell: `ask` finds an operation in a table of groups, calls it and returns its
 * result. Many answers are fixed, but the sign-in token and the lending change, and as they live
 * in this one object, every page that asks it shares them. Picking a folder also creates it on
 * disk.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { APP } from "@velmora/protocol/app";
import { ComputerSettings } from "@velmora/protocol/computer";
import type { DesktopBridge } from "@velmora/protocol/desktop-bridge";
import { type DeviceLending, NO_LENDING } from "@velmora/protocol/device-lending";
import { applyLending } from "../../../src/remote/lending/apply-lending.ts";

/**
 * Groups and operations may be left out, but those present must fit the bridge's types. Members
 * that aren't objects, such as a string, can't be answered here.
 */
type Groups = {
  readonly [Name in keyof DesktopBridge]?: DesktopBridge[Name] extends object
    ? Partial<DesktopBridge[Name]>
    : never;
};

/** What a desktop app's shell keeps and answers, as far as pages need it. */
export class DesktopShell {
  /** Of the person's sign-in, which every window shares. */
  token: string | undefined;
  /** What this computer lends the server. */
  lending = NO_LENDING;
  /** Told of each change to it. */
  onLending: (lending: DeviceLending) => void = () => {};
  readonly #home: string;
  readonly #connection: { mode: "local" | "server"; serverUrl: string | null };

  constructor(home: string, { isLocal }: { isLocal: boolean }) {
    this.#home = home;
    this.#connection = isLocal
      ? { mode: "local", serverUrl: null }
      : { mode: "server", serverUrl: "https://velmora.example" };
  }

  /** Of an operation like `folders.pick`; null for what this shell doesn't know. */
  async ask(operation: string, args: readonly unknown[]): Promise<unknown> {
    // `folders.pick` becomes `folders` and `pick`. A name without a dot leaves the second part
    // empty, finds no function and gets null.
    const [group = "", name = ""] = operation.split(".");
    const known = (this.#answers as Record<string, Record<string, unknown> | undefined>)[group];
    const answer = known?.[name];
    return typeof answer === "function" ? answer(...args) : null;
  }

  /**
   * This initializer runs before the constructor's body sets the home and the connection, so they
   * may be read only inside the functions, which run later.
   */
  readonly #answers: Groups = {
    connection: {
      get: async () => this.#connection,
      // Rejects whatever the address, so a page can show how a failed check looks.
      check: async () => {
        throw new Error("No Velmora server answered there.");
      },
    },
    discovery: { scan: async () => [] },
    session: {
      // The door reads the token from here for later requests.
      save: async (token) => {
        this.token = token;
        return { remembered: true };
      },
      clear: async () => {
        this.token = undefined;
      },
    },
    lending: {
      get: async () => this.lending,
      change: async (change) => {
        this.lending = applyLending(this.lending, change);
        // Told after the new state is stored and before the page has its answer, so a listener
        // that reads `lending` finds the same value.
        this.onLending(this.lending);
        return this.lending;
      },
    },
    lock: { canUseSystem: async () => false },
    folders: {
      // No dialog opens: the choice is the same each time, and the recursive call accepts a folder
      // that already exists.
      pick: async () => {
        const folder = join(this.#home, "Projects", "letters");
        mkdirSync(folder, { recursive: true });
        return folder;
      },
      trust: async (path) => path,
    },
    files: { reveal: async () => true, openIn: async () => true },
    updates: {
      status: async () => ({
        version: APP.version,
        channel: "beta",
        automatic: true,
        state: { kind: "idle" },
        checkedAt: Date.now(),
      }),
    },
    system: { get: async () => ({ openAtLogin: false, dataFolder: join(this.#home, "data") }) },
    microphone: { ask: async () => true },
    speech: { available: async () => ({ available: false, locales: [] }) },
    browserExtension: {
      status: async () => ({
        connected: false,
        problem: "The extension isn’t installed in a browser.",
        extensionDir: join(this.#home, "extension"),
      }),
    },
    computer: {
      // The settings are what the schema makes of an empty object.
      status: async () => ({
        available: false,
        unavailableReason: "The stand can’t use a screen.",
        platform: "linux",
        permissions: { accessibility: false, screenRecording: false },
        background: false,
        settings: ComputerSettings.parse({}),
        control: null,
      }),
      apps: async () => [],
      grant: async () => {},
      allowControl: async () => {},
    },
  };
}
