/*
 * Finds the program on this computer and installs it when asked. A path from the environment wins;
 * otherwise the version folders are tried in turn until one holds the program. A single install
 * runs at a time, and its promise, progress and last error are kept in fields that `status`
 * combines with a fresh look at the disk.
 */
import { join } from "node:path";
import type { ClaudeCodeStatus } from "@velmora/protocol/models";
import { messageOf } from "../message-of.ts";
import { installNewestVersion } from "./install-version.ts";
import { isRegularFile, versionFolders } from "./installed-versions.ts";
import { isMusl, platformPackage } from "./platform-package.ts";

export interface ClaudeCodeBinaryDeps {
  /** Where versions are installed. */
  readonly dir: string;
  readonly fetch: typeof fetch;
  readonly env: Readonly<Record<string, string | undefined>>;
  /**
   * Left out, this and `arch` are those of the running process, and `isMusl` settles `musl`.
   */
  readonly platform?: string;
  readonly arch?: string;
  readonly musl?: boolean;
}

export interface ClaudeCodeProgram {
  readonly path: string;
  /**
   * Absent when the environment names the program.
   */
  readonly version?: string;
}

/** The command-line program that runs the models of a Claude plan. It is downloaded when wanted. */
export class ClaudeCodeBinary {
  readonly exe: string;
  readonly #deps: ClaudeCodeBinaryDeps;
  #installing: Promise<void> | undefined;
  /**
   * Null until the install reports a fraction, and again once it is over.
   */
  #progress: number | null = null;
  /**
   * Outlives the failed install, until a later one succeeds.
   */
  #error: string | undefined;

  constructor(deps: ClaudeCodeBinaryDeps) {
    this.#deps = deps;
    this.exe = (deps.platform ?? process.platform) === "win32" ? "claude.exe" : "claude";
  }

  /** The program to run, which the environment may name. */
  async path(): Promise<ClaudeCodeProgram | undefined> {
    const named = this.#named;
    if (named) return { path: named };
    const { dir } = this.#deps;
    for (const version of await versionFolders(dir)) {
      // A folder without the program is passed over, so an incomplete version doesn't hide a
      // usable one behind it.
      if (await isRegularFile(dir, version, this.exe)) {
        return { path: join(dir, version, this.exe), version };
      }
    }
    return undefined;
  }

  async status(): Promise<
    Pick<ClaudeCodeStatus, "installed" | "version" | "installing" | "error">
  > {
    const program = await this.path();
    // `installing` is present only during an install, even if its value is null: the key tells
    // that one runs, the value how far it is.
    return {
      installed: program !== undefined,
      ...(program?.version && { version: program.version }),
      ...(this.#installing && { installing: this.#progress }),
      ...(!program && this.#error && { error: this.#error }),
    };
  }

  /**
   * Downloads the program. Whoever asks meanwhile gets the same install.
   * @param update takes the newest version even when one is installed
   */
  install(update = false): Promise<void> {
    // The field holds the whole chain, so whoever awaits it finds `#error` already updated.
    // Failures are rethrown to the callers, and the field is cleared either way, which lets a
    // failed install be tried again.
    this.#installing ??= this.#install(update)
      .then(
        () => {
          this.#error = undefined;
        },
        (error: unknown) => {
          this.#error = messageOf(error);
          throw error;
        },
      )
      .finally(() => {
        this.#installing = undefined;
        this.#progress = null;
      });
    return this.#installing;
  }

  async #install(update: boolean): Promise<void> {
    // A program named by the environment is never downloaded over, not even for an update.
    if (this.#named || (!update && (await this.path()))) return;
    const { dir, fetch, platform = process.platform, arch = process.arch } = this.#deps;
    const { musl = isMusl(platform) } = this.#deps;
    const packageName = platformPackage(platform, arch, musl);
    if (!packageName) throw new Error("Claude Code is not published for this kind of computer.");
    const onProgress = (fraction: number | null) => {
      this.#progress = fraction;
    };
    await installNewestVersion({ dir, packageName, exe: this.exe, fetch, onProgress });
  }

  get #named(): string | undefined {
    // An empty variable counts as unset.
    return this.#deps.env.VELMORA_CLAUDE_CODE_BIN || undefined;
  }
}
