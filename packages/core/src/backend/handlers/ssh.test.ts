import type { SshPrompt } from "@velmora/protocol/ssh";
import { expect, onTestFinished, test, vi } from "vitest";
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
  const [first, second] = [window(token), window(token)];
  const asked = second.hear("ssh.prompt");
  const closed = second.hear("ssh.promptClosed");
  const { id: userId } = await first.call("account.get", {});

  const answer = services.sshPrompts.ask(userId, prompt("q1"));
  const given = { id: "q1", password: "open sesame" };
  const refusal = "That question was already answered.";
  await expect(stranger.call("ssh.answer", given)).rejects.toThrow(refusal);
  await first.call("ssh.answer", given);
  expect(await answer).toEqual(given);
  await expect(second.call("ssh.answer", given)).rejects.toThrow(refusal);
  expect([asked, closed]).toEqual([[prompt("q1")], [{ id: "q1" }]]);

  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const unanswered = services.sshPrompts.ask(userId, prompt("q2"));
  const failure = expect(unanswered).rejects.toThrow(
    "Nobody answered the connection prompt in time.",
  );
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  await failure;
  expect(closed.at(-1)).toEqual({ id: "q2" });
});

test("saved connections tell whether their password is kept, and never the password", async () => {
  const { services, person } = await trialBackend();
  const owner = await person("ada");
  const { id: userId } = await owner.call("account.get", {});
  const connection = { id: "c1", name: "Build server", host: "build" };
  services.prefs.set(userId, ["ssh", "connections"], [connection, { ...connection, id: "c2" }]);
  const secret = { id: `ssh-user-${userId}-c1`, label: "SSH password", value: "open sesame" };
  await services.secrets.set({ ...secret, kind: "token" });
  const listed = await owner.call("ssh.list", {});
  expect(listed.map(({ passwordSaved }) => passwordSaved)).toEqual([true, false]);
  expect(JSON.stringify(listed)).not.toContain("sesame");
});
