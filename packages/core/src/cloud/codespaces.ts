/*
 * Lists, opens, creates, wakes, stops and removes a person's codespaces over GitHub's REST API.
 * Requests go through `api`, which adds the person's token and turns a refusal into a
 * `GitHubError`; answers that are used further are first parsed by the schemas of
 * github-records.ts. `open` decides between `wake` and `create`, and both end in `ready`, which
 * reads the state again and again until it is "Available". The class keeps no state besides its
 * dependencies, so each call asks GitHub anew.
 */
import { SERVICES } from "@velmora/protocol/build";
import type { CodespaceMachine, CodespaceSummary, GitHubRepo } from "@velmora/protocol/codespaces";
import { z } from "zod";
import { type Clock, systemClock } from "../clock.ts";
import { rec, str } from "../loose-values.ts";
import type { RemoteShell } from "../workspaces/ssh/remote-shell.ts";
import type { GitHub } from "./github.ts";
import { answered, GitHubError } from "./github-error.ts";
import {
  Codespace,
  CodespaceList,
  MachineList,
  Repository,
  summary,
  toRepo,
} from "./github-records.ts";

const READY_TIMEOUT_MS = 180_000;
const POLL_MS = 1_000;
const SHELL_TIMEOUT_MS = 90_000;
const MAX_IDLE_MINUTES = 240;
/**
 * With 100 to a page, `repos` reads at most 500 repositories. Archived ones count towards that,
 * since they are dropped only after the last page.
 */
const REPO_PAGES = 5;
const PAGE_SIZE = 100;
/**
 * In these states `ready` gives up at once instead of waiting for the deadline. `open` passes over
 * them too, and over archived codespaces, and makes a new one when no other is left.
 */
const BROKEN: readonly string[] = ["Failed", "Deleted", "Unavailable"];
const UNUSABLE: readonly string[] = [...BROKEN, "Archived"];

export interface CodespacesDeps {
  readonly fetch: typeof fetch;
  readonly github: Pick<GitHub, "token">;
  /** GitHub's command-line program, which leads into codespaces. */
  readonly gh: string;
  readonly clock?: Pick<Clock, "now" | "sleep">;
}

export interface CodespaceWish {
  readonly repo: string;
  readonly ref?: string | undefined;
  readonly machine?: string | undefined;
  readonly idleTimeoutMinutes?: number | undefined;
}

/** People's machines at GitHub, each with a checkout. What GitHub refuses fails with a `GitHubError`. */
export class Codespaces {
  readonly #deps: CodespacesDeps;
  readonly #clock: Pick<Clock, "now" | "sleep">;

  constructor(deps: CodespacesDeps) {
    this.#deps = deps;
    this.#clock = deps.clock ?? systemClock;
  }

  async list(userId: string): Promise<CodespaceSummary[]> {
    const answer = await this.api(userId, `/user/codespaces?per_page=${PAGE_SIZE}`);
    return CodespaceList.parse(answer).codespaces.map(summary);
  }

  /** The machine types on which the repository can run. */
  async machines(userId: string, repo: string, ref?: string): Promise<CodespaceMachine[]> {
    const query = ref ? `?ref=${encodeURIComponent(ref)}` : "";
    const answer = await this.api(userId, `${repoPath(repo)}/codespaces/machines${query}`);
    return MachineList.parse(answer).machines;
  }

  /** The repositories that the person can open, the most recently pushed first. */
  async repos(userId: string): Promise<GitHubRepo[]> {
    const query = `per_page=${PAGE_SIZE}&sort=pushed&affiliation=owner,collaborator,organization_member`;
    const found: Repository[] = [];
    for (let page = 1; page <= REPO_PAGES; page++) {
      const answer = await this.api(userId, `/user/repos?${query}&page=${page}`);
      // An answer that is no array, such as the empty record from `api` for a body that isn't
      // JSON, counts as an empty page and so ends the loop.
      const repos = Array.isArray(answer) ? z.array(Repository).parse(answer) : [];
      found.push(...repos);
      // A page that isn't full is the last. With 230 repositories the pages hold 100, 100 and 30,
      // and the loop ends after three requests; with exactly 200, a third request finds an empty
      // page.
      if (repos.length < PAGE_SIZE) break;
    }
    return found.filter(({ archived }) => !archived).map(toRepo);
  }

  /** Wakes the repository's codespace, the last used of several, or makes one. */
  async open(
    userId: string,
    { repo, ref }: Pick<CodespaceWish, "repo" | "ref">,
  ): Promise<CodespaceSummary> {
    // The names are compared without regard to case. A codespace that was never used counts as 0
    // and sorts last. `ref` plays no part in this choice, only in making a new codespace.
    const [existing] = (await this.list(userId))
      .filter((codespace) => codespace.repo.toLowerCase() === repo.toLowerCase())
      .filter(({ state }) => !UNUSABLE.includes(state))
      .sort((a, b) => (b.lastUsedAt ?? 0) - (a.lastUsedAt ?? 0));
    if (existing) return this.wake(userId, existing.name);

    // Without a machine, GitHub chooses one.
    const machines = await this.machines(userId, repo, ref).catch(() => []);
    // More processors win, and memory decides only a tie: 8 cores with 16 GB come before 4 cores
    // with 32 GB. After a failed or empty listing `largest` is undefined, and the wish goes out
    // without a machine.
    const [largest] = machines.sort((a, b) => b.cpus - a.cpus || b.memoryBytes - a.memoryBytes);
    const idleTimeoutMinutes = MAX_IDLE_MINUTES;
    return this.create(userId, { repo, ref, machine: largest?.name, idleTimeoutMinutes });
  }

  /** Completes once the new codespace can be worked in. */
  async create(userId: string, wish: CodespaceWish): Promise<CodespaceSummary> {
    const { repo, ref, machine, idleTimeoutMinutes: idle_timeout_minutes } = wish;
    // `JSON.stringify` leaves out undefined fields, so an unset machine or timeout isn't sent at
    // all. An empty `ref` is turned into undefined for the same reason.
    const answer = await this.api(userId, `${repoPath(repo)}/codespaces`, {
      method: "POST",
      body: JSON.stringify({ ref: ref || undefined, machine, idle_timeout_minutes }),
    });
    return summary(await this.ready(userId, Codespace.parse(answer)));
  }

  /** Completes once the codespace can be worked in; `onWaking` hears when that takes a while. */
  async wake(userId: string, name: string, onWaking?: () => void): Promise<CodespaceSummary> {
    const codespace = await this.#read(userId, name);
    // This comes before the wait, so the caller hears of it even when `ready` then fails.
    if (codespace.state !== "Available") onWaking?.();
    return summary(await this.ready(userId, codespace));
  }

  /** Waits until it is available, and starts it when it is shut down. */
  async ready(userId: string, codespace: Codespace): Promise<Codespace> {
    const { name } = codespace;
    // One deadline covers the whole wait, the start included. It is set once and not moved when
    // the state changes.
    const deadline = this.#clock.now() + READY_TIMEOUT_MS;
    let current = codespace;
    let started = false;
    while (current.state !== "Available") {
      const { state } = current;
      if (BROKEN.includes(state)) throw new GitHubError(`${name} couldn't start (${state}).`);
      if (this.#clock.now() > deadline) {
        throw new GitHubError(`${name} isn't available after three minutes (it is ${state}).`);
      }
      // The start is requested once per wait. If a later read still says "Shutdown", the loop only
      // sleeps and polls, so a slow change of state doesn't cause a second request. After the
      // start the state is read at once, without a sleep.
      if (state === "Shutdown" && !started) {
        started = true;
        await this.start(userId, name);
      } else {
        await this.#clock.sleep(POLL_MS);
      }
      current = await this.#read(userId, name);
    }
    return current;
  }

  async start(userId: string, name: string): Promise<void> {
    await this.api(userId, `${pathOf(name)}/start`, { method: "POST" });
  }

  async stop(userId: string, name: string): Promise<void> {
    await this.api(userId, `${pathOf(name)}/stop`, { method: "POST" });
  }

  async remove(userId: string, name: string): Promise<void> {
    await this.api(userId, pathOf(name), { method: "DELETE" });
  }

  /**
   * Nothing is connected here: the result only describes the command to run. The token travels in
   * the environment instead of the arguments, `GH_PROMPT_DISABLED` keeps `gh` from waiting for
   * input, and what is appended after `--` is no longer read as options of `gh codespace ssh`.
   */
  async shell(userId: string, name: string): Promise<RemoteShell> {
    return {
      command: this.#deps.gh,
      args: ["codespace", "ssh", "-c", name, "--"],
      env: { GH_TOKEN: await this.#token(userId), GH_PROMPT_DISABLED: "1" },
      label: name,
      timeoutMs: SHELL_TIMEOUT_MS,
    };
  }

  /** Answers what GitHub's API does; an empty record where it says nothing. */
  async api(
    userId: string,
    path: string,
    init: Pick<RequestInit, "method" | "body"> = {},
  ): Promise<unknown> {
    const response = await this.#deps.fetch(SERVICES.gitHub.api + path, {
      ...init,
      headers: {
        authorization: `Bearer ${await this.#token(userId)}`,
        accept: "application/vnd.github+json",
        "x-github-api-version": "2022-11-28",
        "content-type": "application/json",
      },
    });
    // A body that is empty or no JSON becomes an empty record, so a success without content, as
    // after a deletion, doesn't fail here.
    const answer: unknown = await response.json().catch(() => ({}));
    if (response.ok) return answer;
    if (response.status === 401) {
      throw new GitHubError("GitHub no longer accepts the saved token. Connect again.");
    }
    throw new GitHubError(str(rec(answer).message) || answered(response.status));
  }

  async #read(userId: string, name: string): Promise<Codespace> {
    return Codespace.parse(await this.api(userId, pathOf(name)));
  }

  async #token(userId: string): Promise<string> {
    const token = await this.#deps.github.token(userId);
    // The headers are built before `fetch` is called, so without a token no request leaves.
    if (!token) throw new GitHubError("Connect GitHub first.");
    return token;
  }
}

const pathOf = (name: string) => `/user/codespaces/${segment(name)}`;

/**
 * The name is split before it is encoded, because `encodeURIComponent` would turn the slash into
 * %2F. "ada/app" gives "/repos/ada/app", with both parts checked by `segment`.
 */
const repoPath = (repo: string) => `/repos/${repo.split("/").map(segment).join("/")}`;

/** One part of an address. Dots alone would lead to another one. */
function segment(name: string): string {
  // Matches "", "." and "..". Encoding leaves dots as they are, and URL parsing would resolve ".."
  // to the parent path; an empty name would leave the path without its last part.
  if (/^\.{0,2}$/.test(name)) throw new GitHubError(`“${name}” is no name at GitHub.`);
  return encodeURIComponent(name);
}
