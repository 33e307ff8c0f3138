/*
 * Runs `GitHub` against `ScriptedGitHub`, with a real `SecretStore` on an in-memory database and a
 * clock that moves only by script. The tests cover both ways to connect, a pasted token and a
 * device sign-in, and the ways in which these fail. Each trial builds its own service, store and
 * clock, so nothing carries over between tests.
 */
import { expect, test } from "vitest";
import { ScriptedClock } from "../scripted-clock.ts";
import { SecretStore } from "../secrets/secret-store.ts";
import { openDatabase } from "../store/open-database.ts";
import { GitHub } from "./github.ts";
import { ScriptedGitHub } from "./scripted-github.ts";

function trial(clientId: string | null = "our-app") {
  const service = new ScriptedGitHub();
  // Stands in for encryption and hands texts through unchanged.
  const plain = { encrypt: async (text: string) => text, decrypt: async (text: string) => text };
  const secrets = new SecretStore(openDatabase(":memory:"), plain);
  const clock = new ScriptedClock();
  // `fetch` is an arrow function on the service, so it keeps its `this` when taken out like this.
  const { fetch } = service;
  return {
    service,
    clock,
    github: new GitHub({ fetch, secrets, clock, clientId: () => clientId }),
  };
}

test("a pasted token is kept once GitHub accepts it for codespaces", async () => {
  const { service, github } = trial();
  service.tokens.set("ghp_narrow", { login: "ada", scopes: "repo" });
  // Without `scopes` the service sends no scope header, as for a fine-grained token, and the scope
  // check is skipped.
  service.tokens.set("github_pat_fine", { login: "ada-l" });
  await expect(github.connectToken("u1", "ghp_wrong")).rejects.toThrow("didn’t accept that token");
  await expect(github.connectToken("u1", "ghp_narrow")).rejects.toThrow(
    "lacks the “codespace” scope",
  );
  // Neither refused token has left anything in the store.
  expect(github.status("u1")).toEqual({ connected: false });

  // The line break that comes along with pasting is trimmed before the token is sent and kept.
  await github.connectToken("u1", "ghp_ada-token\n");
  expect(await github.token("u1")).toBe("ghp_ada-token");
  expect(github.status("u1")).toEqual({ connected: true, login: "ada" });
  await github.connectToken("u1", "github_pat_fine");
  expect(github.status("u1")).toEqual({ connected: true, login: "ada-l" });
  expect(github.status("u2")).toEqual({ connected: false });
  github.disconnect("u1");
  expect(await github.token("u1")).toBeUndefined();
});

test("a device sign-in polls as slowly as GitHub asks, until the person has entered the code", async () => {
  const { service, github } = trial();
  const { flowId, ...shown } = await github.deviceStart("u1");
  expect(shown).toEqual({
    userCode: "ABCD-1234",
    verificationUri: "https://github.com/login/device",
    interval: 5,
  });
  // Each of these adds five seconds to the flow's interval: 5, then 10, then 15.
  const slow = { error: "slow_down" };
  service.polls.push({ error: "authorization_pending" }, slow, slow, {
    access_token: "ghp_ada-token",
  });
  const answers = [];
  // The fourth poll connects and removes the flow, so the fifth finds none and answers "expired".
  for (let poll = 0; poll < 5; poll++) answers.push(await github.devicePoll("u1", flowId));
  expect(answers).toEqual([
    { status: "pending", interval: 5 },
    { status: "pending", interval: 10 },
    { status: "pending", interval: 15 },
    { status: "connected", login: "ada" },
    { status: "expired" },
  ]);
  expect(await github.token("u1")).toBe("ghp_ada-token");
});

test("a device sign-in ends when it is declined, too late or somebody else's", async () => {
  const { service, github, clock } = trial();
  const start = async () => (await github.deviceStart("u1")).flowId;
  service.polls.push({ error: "access_denied" });
  expect(await github.devicePoll("u1", await start())).toEqual({ status: "denied" });
  const [late, foreign] = [await start(), await start()];
  // Counted after both flows have begun: an equal count at the end shows that the foreign and the
  // late poll never reached GitHub.
  const asked = service.requests.length;
  expect(await github.devicePoll("u2", foreign)).toEqual({ status: "expired" });
  // Exactly the 900 seconds that the code lasts; the moment of expiry itself already counts as too
  // late.
  clock.pass(900_000);
  expect(await github.devicePoll("u1", late)).toEqual({ status: "expired" });
  expect(service.requests).toHaveLength(asked);

  // Without a client id the sign-in fails before any request. With an unknown one the refusal
  // carries no `error_description`, so the message names the status.
  await expect(trial(null).github.deviceStart("u1")).rejects.toThrow("needs an OAuth app");
  await expect(trial("other").github.deviceStart("u1")).rejects.toThrow("GitHub answered 404.");
});
