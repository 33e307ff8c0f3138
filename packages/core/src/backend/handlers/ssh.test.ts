/*
 * Tests the SSH calls on trial backends: the password questions, the saved connections, a
 * connection attempt, folders on a host, and what is refused on a server. Windows opened with the
 * same token belong to the same person, so a test can act in one and listen in another. Where a
 * host is needed, a trial one takes the place of ssh through the environment.
 */
import type { SshPrompt } from "@velmora/protocol/ssh";
import { expect, onTestFinished, test, vi } from "vitest";
import { buildRunner } from "../../../../runner/scripts/build.ts";
import { trialFolder } from "../../trial-folder.ts";
import { trialSshHost } from "../../workspaces/ssh/trial-ssh-host.ts";
import { trialBackend } from "./trial-backend.ts";

const prompt = (id: string): SshPrompt => ({
  id,
  kind: "password",
  connection: "Build server",
  host: "build",
  prompt: "Password:",
  retry: false,
  canSave: true,
});

test("the first answer to a connection's question counts, and only its person can give it", async () => {
  const { services, signUp, window, person } = await trialBackend({ surface: "web" });
  const stranger = await person("ada");
  const token = await signUp("bob");
  // Two windows of one person: the second hears the question, the first answers it.
  const [first, second] = [window(token), window(token)];
  const asked = second.hear("ssh.prompt");
  const closed = second.hear("ssh.promptClosed");
  const { id: userId } = await first.call("account.get", {});

  // Not awaited here, since the promise settles only when somebody answers.
  const answer = services.sshPrompts.ask(userId, prompt("q1"));
  const given = { id: "q1", password: "open sesame" };
  const refusal = "That question was already answered.";
  // A stranger gets the same words as someone who is too late, and the question stays open, as the
  // next call shows.
  await expect(stranger.call("ssh.answer", given)).rejects.toThrow(refusal);
  await first.call("ssh.answer", given);
  expect(await answer).toEqual(given);
  await expect(second.call("ssh.answer", given)).rejects.toThrow(refusal);
  expect([asked, closed]).toEqual([[prompt("q1")], [{ id: "q1" }]]);

  // The clock is replaced only now, after the part that ran in real time, and it is put back even
  // if the test fails.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const unanswered = services.sshPrompts.ask(userId, prompt("q2"));
  // The expectation is attached before the clock moves, so that the rejection already has a
  // handler when it comes.
  const failure = expect(unanswered).rejects.toThrow(
    "Nobody answered the connection prompt in time.",
  );
  // Five minutes, or 300,000 ms, pass at once.
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  await failure;
  expect(closed.at(-1)).toEqual({ id: "q2" });
});

const build = { name: "Build server", host: "build" };

test("a host is saved once, and its connection keeps its id and its password until it is removed", async () => {
  const { services, person } = await trialBackend();
  const owner = await person("ada");
  const { id: userId } = await owner.call("account.get", {});
  // An id that belongs to no connection is not taken over; the connection gets a new one.
  const first = await owner.call("ssh.save", { ...build, id: "unknown" });
  const { id } = first;
  expect(id).not.toBe("unknown");
  await owner.call("ssh.save", { name: "Lab", host: "lab" });
  // The id has to be built just as the backend builds it from person and connection, or
  // passwordSaved would stay false below.
  await services.secrets.set({
    id: `ssh-user-${userId}-${id}`,
    label: "SSH password",
    kind: "token",
    value: "open sesame",
  });
  // Hosts are compared without regard to case, so BUILD clashes with build.
  await expect(owner.call("ssh.save", { name: "Again", host: "BUILD" })).rejects.toThrow(
    "BUILD is already one of your connections.",
  );
  const changed = owner.hear("prefs.changed");
  const edited = await owner.call("ssh.save", { ...build, id, port: 2222 });
  expect(edited).toEqual({ ...first, port: 2222, passwordSaved: true });
  // One save gives one event, and the edited connection moves to the end of the list.
  expect(changed.map(({ ssh }) => ssh.connections.map(({ host }) => host))).toEqual([
    ["lab", "build"],
  ]);

  const listed = await owner.call("ssh.list", {});
  expect(listed.map(({ passwordSaved }) => passwordSaved)).toEqual([false, true]);
  // The list tells that a password is saved, but must not contain it.
  expect(JSON.stringify(listed)).not.toContain("sesame");
  await owner.call("ssh.remove", { id });
  expect(await owner.call("ssh.list", {})).toHaveLength(1);
  // The password goes together with its connection.
  expect(services.secrets.has(`ssh-user-${userId}-${id}`)).toBe(false);
});

test("a connection is tried with the password that the person gives in any window", async () => {
  const host = trialSshHost({ password: "open sesame" });
  const { signUp, window } = await trialBackend({ env: { VELMORA_SSH: host.ssh } });
  const token = await signUp("ada");
  const [trying, asked] = [window(token), window(token)];
  const prompts = asked.hear("ssh.prompt");
  const tested = trying.call("ssh.test", build);
  // The backend chooses the id of the question, so the test has to take it from the event before
  // it can answer.
  const { id } = await vi.waitUntil(() => prompts[0], 10_000);
  await asked.call("ssh.answer", { id, password: "open sesame" });
  expect(await tested).toMatchObject({ ok: true });
});

test("a folder that is made on a host can be worked in from there on", async () => {
  const host = trialSshHost();
  const runnerDir = trialFolder();
  await buildRunner(runnerDir);
  const { person } = await trialBackend({ env: { VELMORA_SSH: host.ssh }, runnerDir });
  const ada = await person("ada");
  const changed = ada.hear("workspaces.changed");
  const { home } = await ada.call("ssh.browse", { host: "build" });
  const { path } = await ada.call("ssh.mkdir", { host: "build", parent: home, name: "new app" });
  expect(await ada.call("ssh.browse", { host: "build" })).toMatchObject({ dirs: ["new app"] });
  const added = await ada.call("workspaces.addSsh", { host: "build", path });
  expect(added).toMatchObject({ kind: "ssh", host: "build", root: path });
  // One event, which carries the whole list of workspaces: here just the new one.
  expect(changed).toEqual([[added]]);
  await expect(
    ada.call("workspaces.addSsh", { host: "build", path: "/none" }),
  ).rejects.toMatchObject({
    data: { code: "workspace_unavailable" },
  });
});

test("on a server, hosts are those of the computer that the person sits at", async () => {
  const { person } = await trialBackend({ surface: "web" });
  const ada = await person("ada");
  const refusal = "SSH connections are managed in the desktop app.";
  await expect(ada.call("ssh.save", build)).rejects.toThrow(refusal);
  await expect(ada.call("ssh.test", build)).rejects.toThrow(refusal);
  // Without a device, listing hosts gives an empty list where saving and testing are refused.
  expect(await ada.call("workspaces.sshHosts", {})).toEqual([]);
});
