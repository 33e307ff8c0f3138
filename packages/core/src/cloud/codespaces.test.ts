/*
 * Runs Codespaces against a scripted GitHub and a scripted clock, so minutes of waiting take no
 * real time. A test fills the service with codespaces, machines or repositories, makes a call, and
 * compares the answer with the requests and waits that were recorded on the way.
 */
import { expect, test } from "vitest";
import { ScriptedClock } from "../scripted-clock.ts";
import { Codespaces } from "./codespaces.ts";
import { ScriptedGitHub } from "./scripted-github.ts";

function trial(token: string | undefined = "ghp_ada-token") {
  const service = new ScriptedGitHub();
  const clock = new ScriptedClock();
  const github = { token: async () => token };
  const codespaces = new Codespaces({ fetch: service.fetch, github, gh: "gh", clock });
  return { service, clock, codespaces };
}

test("a repository opens in the codespace that was used last, whatever its state", async () => {
  const { service, clock, codespaces } = trial();
  // The newest one has failed, so the choice falls on "latest", the most recently used of the
  // rest, although it is shut down.
  service.codespaces.push(
    { name: "never-used" },
    { name: "older", last_used_at: "2026-01-01T00:00:00Z" },
    {
      name: "latest",
      last_used_at: "2026-02-01T00:00:00Z",
      states: ["Shutdown", "Shutdown", "Starting", "Available"],
    },
    { name: "broken", last_used_at: "2026-03-01T00:00:00Z", states: ["Failed"] },
  );
  expect(await codespaces.open("u1", { repo: "Ada/App" })).toEqual({
    name: "latest",
    displayName: "latest",
    repo: "ada/app",
    state: "Available",
    machine: null,
    idleTimeoutMinutes: 30,
    lastUsedAt: Date.parse("2026-02-01T00:00:00Z"),
    root: "/workspaces/app",
  });
  // One start request is enough, even though the codespace still reports Shutdown more than once.
  expect(service.requests.filter((request) => request.startsWith("POST"))).toEqual([
    "POST /user/codespaces/latest/start",
  ]);
  // Two waits of a second each are enough to get through the scripted states to Available.
  expect(clock.waits).toEqual([1000, 1000]);
});

test("a repository without a usable codespace gets one on its largest machine", async () => {
  const { service, codespaces } = trial();
  service.codespaces.push({ name: "old", states: ["Archived"] });
  const machine = (name: string, cpus: number, gib: number) => ({
    name,
    display_name: name,
    cpus,
    memory_in_bytes: gib * 2 ** 30,
  });
  // Processors count before memory: "small" has the most memory but only 2 processors. "lean" and
  // "large" tie at 8, and 16 GiB beats 8.
  service.machines = [machine("small", 2, 32), machine("lean", 8, 8), machine("large", 8, 16)];
  expect(await codespaces.open("u1", { repo: "ada/app", ref: "main" })).toMatchObject({
    name: "new-space",
    state: "Available",
  });
  expect(service.wish).toEqual({ ref: "main", machine: "large", idle_timeout_minutes: 240 });

  // Without a list of machines the codespace is still created, and the wish names none. toEqual
  // treats a field that is undefined like one that is absent.
  service.machines = null;
  await codespaces.open("u1", { repo: "ada/other" });
  expect(service.wish).toEqual({ idle_timeout_minutes: 240 });
});

test("waiting for a codespace ends after three minutes, or when it can't start", async () => {
  const { service, clock, codespaces } = trial();
  service.codespaces.push(
    { name: "slow", states: ["Starting"] },
    { name: "broken", states: ["Provisioning", "Failed"] },
    { name: "ready" },
  );
  // Collects the names for which the callback was called. "ready" is available from the start and
  // must not show up in it.
  const waking: string[] = [];
  const wake = (name: string) => codespaces.wake("u1", name, () => waking.push(name));
  await expect(wake("slow")).rejects.toThrow(
    "slow isn't available after three minutes (it is Starting).",
  );
  // Three minutes of one-second waits are 180, and one more is expected before the wait is given
  // up.
  expect(clock.waits).toHaveLength(181);
  await expect(wake("broken")).rejects.toThrow("broken couldn't start (Failed).");
  await wake("ready");
  expect(waking).toEqual(["slow", "broken"]);
  await expect(wake("gone/../x")).rejects.toThrow("Not Found");
});

test("repositories come in pages, without archived ones", async () => {
  const { service, codespaces } = trial();
  // Only the first of the 620 is archived. Five requests bring 500 of them, and without the
  // archived one 499 are left; the other 120 are never fetched.
  const repos = Array.from({ length: 620 }, (_, index) => ({
    full_name: `ada/app-${index}`,
    private: true,
    archived: index === 0,
    default_branch: "main",
    pushed_at: null,
  }));
  service.repos.push(...repos);
  expect(await codespaces.repos("u1")).toHaveLength(499);
  expect(service.requests).toHaveLength(5);
  // Leaves 150 repositories, which take two more requests, so the count goes from 5 to 7.
  service.repos.splice(150);
  // The archived ada/app-0 is left out, so the list begins with ada/app-1.
  const [first] = await codespaces.repos("u1");
  const pushedAt = null;
  expect(first).toEqual({ fullName: "ada/app-1", private: true, defaultBranch: "main", pushedAt });
  expect(service.requests).toHaveLength(7);
});

test("a codespace's shell gets the token where nobody else sees it", async () => {
  const { codespaces } = trial();
  const shell = await codespaces.shell("u1", "my-space");
  expect(shell.args).toEqual(["codespace", "ssh", "-c", "my-space", "--"]);
  // The token is passed in the environment alone; the arguments, compared in full above, don't
  // contain it.
  expect(shell.env).toEqual({ GH_TOKEN: "ghp_ada-token", GH_PROMPT_DISABLED: "1" });
  await expect(trial("").codespaces.shell("u1", "my-space")).rejects.toThrow(
    "Connect GitHub first.",
  );
  // A token that GitHub rejects gives a different message from one that was never saved, as the
  // person has to connect again.
  await expect(trial("ghp_revoked").codespaces.list("u1")).rejects.toThrow(
    "GitHub no longer accepts the saved token. Connect again.",
  );
});
