/*
 * Runs SshAccess against a trial ssh program, a shell script in a temporary folder, with a
 * scripted person who answers its prompts. A test states facts about the host, queues answers,
 * signs in through a fresh SshAccess, and then compares what was asked, how often ssh ran and what
 * stayed saved. Secrets, prompts and answers belong to the trial and outlive a single SshAccess,
 * so calling access() again acts as a restart: verified shells are gone, saved passwords remain.
 * Answers are used up in order, so they must be queued before the sign-in that needs them.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { SshAnswer, SshConnection, SshPrompt } from "@velmora/protocol/ssh";
import { expect, test } from "vitest";
import { remoteRun } from "./remote-run.ts";
import { SshAccess, type SshAccessDeps, sshSecretId } from "./ssh-access.ts";
import { type TrialHostFacts, trialSshHost } from "./trial-ssh-host.ts";

/**
 * The id is left out because the trial's prompt copies it from the question being answered.
 */
type Answer = Omit<SshAnswer, "id">;

const saved: SshConnection = {
  id: "c1",
  name: "Build server",
  host: "ada@build",
  port: null,
  keyPath: null,
  folder: null,
};

/** A host, and a person with one saved connection to it who gives these answers in turn. */
function trialAccess(facts: TrialHostFacts, answers: Answer[] = [], more?: Partial<SshAccessDeps>) {
  const host = trialSshHost(facts);
  // Lies beside the host's home in the same trial folder, so a test can list exactly what
  // SshAccess wrote.
  const dir = join(host.home, "..", "access");
  // Kept outside SshAccess, so that a saved password is still there for the next access().
  const secrets = new Map<string, string>();
  const asked: SshPrompt[] = [];
  const deps: SshAccessDeps = {
    ssh: host.ssh,
    dir,
    connections: () => [saved],
    secrets: {
      get: async (id) => secrets.get(id),
      // Stores the value alone; the label and kind that SshAccess also passes play no part here.
      set: async ({ id = "", value }) => {
        secrets.set(id, value);
        return id;
      },
      delete: (id) => void secrets.delete(id),
    },
    // Once the queue is empty, shift() gives undefined and the reply holds only the id. Sign-in
    // takes that as a key not accepted or a password not given, so an unexpected question ends it
    // instead of hanging.
    prompt: async (_userId, prompt) => {
      asked.push(prompt);
      return { id: prompt.id, ...answers.shift() };
    },
    ...more,
  };
  return {
    host,
    dir,
    asked,
    answers,
    /** What a newly started backend has. */
    access: () => new SshAccess(deps),
    // Reads the secret under the user and connection ids that SshAccess builds its key from, so it
    // sees nothing for another user than "ada".
    savedPassword: () => secrets.get(sshSecretId("ada", "c1")),
  };
}

const accept: Answer = { accept: true };

test("a new host's key and password are asked for once, and never stand in arguments or files", async () => {
  // The quote, dollar sign, semicolon and backticks would each change or break a shell command if
  // the password were pasted into one unquoted.
  const password = "it's $HOME; `open`";
  const trial = trialAccess({ unknownKeys: ["abc"], password }, [accept, { password, save: true }]);
  const access = trial.access();
  const shell = await access.shell("ada", "ada@build");
  expect(trial.asked).toMatchObject([
    {
      kind: "hostkey",
      host: "ada@build (10.0.0.1)",
      keyType: "ED25519",
      fingerprint: "SHA256:abc",
    },
    { kind: "password", prompt: "ada@build's password:", retry: false, canSave: true },
  ]);
  // One run stops at the unknown key, the second at the password, and the third gets through.
  expect(trial.host.runs()).toBe(3);
  expect(trial.savedPassword()).toBe(password);
  expect(shell.args.join()).not.toContain("open");
  expect(await remoteRun(shell, "echo it works")).toMatchObject({ code: 0, stdout: "it works\n" });
  expect(readdirSync(trial.dir)).toEqual(["askpass-runtime.log", "askpass.sh"]);

  // The same SshAccess hands back the very object it remembered, without running ssh again.
  expect(await access.shell("ada", "ada@build")).toBe(shell);
  // A new SshAccess remembers no shell, but finds the saved password and the key the host already
  // knows, so the count of questions stays at two.
  expect(await trial.access().test("ada", saved)).toEqual({
    ok: true,
    message: expect.stringMatching(/^Connected: \w+ \w+\.$/),
  });
  expect(trial.asked).toHaveLength(2);
});

// The first replacement is given with save and overwrites the secret. The second comes without
// save, so the refused "second" is deleted and "third" serves for this sign-in only.
test("a saved password that is refused goes, unless the new one takes its place", async () => {
  const trial = trialAccess({ password: "first" }, [{ password: "first", save: true }]);
  await trial.access().shell("ada", "ada@build");
  trial.host.set({ password: "second" });
  trial.answers.push({ password: "second", save: true });
  await trial.access().shell("ada", "ada@build");
  // The saved password was offered first and refused, so the question counts as a retry although
  // this person hasn't been asked before in this sign-in.
  expect(trial.asked.at(-1)).toMatchObject({ retry: true });
  expect(trial.savedPassword()).toBe("second");
  trial.host.set({ password: "third" });
  trial.answers.push({ password: "third" });
  await trial.access().shell("ada", "ada@build");
  expect(trial.savedPassword()).toBeUndefined();
});

test("a key's passphrase is asked for when no password is accepted, and works again once saved", async () => {
  const trial = trialAccess({ passphrase: "unlock", password: "open" }, [{ password: "open" }]);
  await trial.access().shell("ada", "ada@build");
  const [password, passphrase] = ["ada@build's password:", "Enter passphrase for key '/key':"];
  // splice(0) also empties the list, so the next check sees only later questions.
  expect(trial.asked.splice(0)).toMatchObject([{ prompt: password }]);

  // Questions alternate between password and passphrase after each refusal. The third answer is
  // the right passphrase, but it goes to the password question, so a fourth is needed.
  const wrongOnes = [{ password: "no" }, { password: "no" }, { password: "unlock" }];
  trial.answers.push(...wrongOnes, { password: "unlock", save: true });
  await trial.access().shell("ada", "ada@build");
  const questions = [password, passphrase, password, passphrase].map((prompt) => ({ prompt }));
  expect(trial.asked.splice(0)).toMatchObject(questions);

  // The saved text is first tried as a password. When that fails while a key is locked, sign-in
  // offers it as the passphrase too before it would ask anybody.
  const shell = await trial.access().shell("ada", "ada@build");
  expect(trial.asked).toEqual([]);
  expect(await remoteRun(shell, "true")).toMatchObject({ code: 0 });
});

test("each host on the way gets only its own password, also once they are saved", async () => {
  const password = "it's `open`";
  const trial = trialAccess({ jumpPassword: "gate", password }, [
    { password: "gate", save: true },
    { password: "wrong" },
    { password, save: true },
  ]);
  const shell = await trial.access().shell("ada", "ada@build");
  expect(trial.asked).toMatchObject([
    { host: "ada@gate", prompt: "(ada@gate) Password:", retry: false },
    { host: "ada@build", prompt: "ada@build's password:", retry: false },
    { host: "ada@build", retry: true },
  ]);
  // The first run has nothing to offer. The second passes the gate and has no answer for the build
  // host, the third gives "gate" and "wrong", and the fourth "gate" and the right password. "gate"
  // is thus not tried on the build host.
  expect(trial.host.answers()).toEqual(["gate", "gate", "wrong", "gate", password]);
  expect(await remoteRun(shell, "true")).toMatchObject({ code: 0 });
  await trial.access().shell("ada", "ada@build");
  expect(trial.asked).toHaveLength(3);

  // Of those that are saved, only the one that is refused is forgotten.
  trial.host.set({ password: "new" });
  // Neither answer is saved, so both sign-ins ask for the build host's password. The gate isn't
  // asked about again, which shows that its saved password survived the removal of the other.
  trial.answers.push({ password: "new" }, { password: "new" });
  await trial.access().shell("ada", "ada@build");
  await trial.access().shell("ada", "ada@build");
  expect(trial.asked.slice(3)).toMatchObject([{ host: "ada@build" }, { host: "ada@build" }]);
});

// Accepting the first fingerprint doesn't cover the second: a question with another fingerprint
// than the one last accepted goes to the person again. The empty second answer declines it.
test("each unknown key on the way to a host is shown before it is trusted", async () => {
  const trial = trialAccess({ unknownKeys: ["gate", "build"] }, [accept, {}]);
  await expect(trial.access().shell("ada", "ada@build")).rejects.toThrow("wasn't trusted");
  expect(trial.asked).toMatchObject([
    { fingerprint: "SHA256:gate" },
    { fingerprint: "SHA256:build" },
  ]);
});

const wrong: Answer = { password: "wrong" };

// Each row gives the host, the answers, how often ssh may run and the exact message. With five
// wrong passwords the first run has none to offer and runs two to five try the four wrong ones;
// the fifth answer is right, but no round is left to try it.
test.for<[what: string, TrialHostFacts, Answer[], runs: number, message: string]>([
  [
    "an unaccepted host key",
    { unknownKeys: ["abc"] },
    [],
    1,
    "Build server's host key wasn't trusted, so Velmora didn't connect.",
  ],
  ["no password", { password: "x" }, [], 1, "No password was given, so Velmora didn’t connect."],
  [
    "five wrong passwords",
    { password: "x" },
    [wrong, wrong, wrong, wrong, { password: "x" }],
    5,
    "Couldn't sign in to Build server.",
  ],
  [
    "a changed host key",
    { reinstalled: true },
    [],
    1,
    'Build server\'s host key changed since it was last trusted (it is now SHA256:new). That can be a reinstalled server, or someone in between. If you know why, remove the old key with `ssh-keygen -R "[10.0.0.1]:2222"` and connect again.',
  ],
  [
    "a host that is down",
    { down: true },
    [],
    1,
    "Can't reach Build server: ssh: connect to host ada@build port 22: Connection refused",
  ],
])("%s ends the sign-in", async ([, facts, answers, runs, message]) => {
  const trial = trialAccess(facts, answers);
  // test() turns the thrown error into a result, so a failure shows as a message and not as a
  // rejection.
  expect(await trial.access().test("ada", saved)).toEqual({ ok: false, message });
  expect(trial.host.runs()).toBe(runs);
});

// "other" matches no saved connection, so it gets an empty id and no place for a password. The
// answer's save: true then has no effect.
test("a host that isn't saved keeps no password, and can't be an option of ssh", async () => {
  const trial = trialAccess({ password: "open" }, [{ password: "open", save: true }]);
  const access = trial.access();
  await access.shell("ada", "other");
  expect(trial.asked).toMatchObject([{ connection: "other", canSave: false }]);
  expect(trial.savedPassword()).toBeUndefined();
  // Refused before ssh runs, since a leading dash would make ssh read the host as an option.
  await expect(access.shell("ada", "-oProxyCommand=true")).rejects.toThrow("Use user@hostname");
});

test("what went through counts until it is forgotten, also for a sign-in that was under way", async () => {
  // Holds the first prompt open, so that forget() can come in the middle of a sign-in.
  const answer = Promise.withResolvers<void>();
  const trial = trialAccess({ password: "open" }, [], {
    prompt: async (_userId, { id }) => {
      await answer.promise;
      return { id, password: "open" };
    },
  });
  const access = trial.access();
  const early = access.shell("ada", "ada@build");
  // Raises the count that the early sign-in noted when it began. That sign-in still returns its
  // shell to its caller, but the shell isn't remembered, so the next call connects anew.
  access.forget("ada");
  answer.resolve();
  await early;
  const shell = await access.shell("ada", "ada@build");
  expect(shell).not.toBe(await early);
  // Neither call touches the entry: one names another host, the other another user.
  access.forget("ada", "other");
  access.forget("bob");
  expect(await access.shell("ada", "ada@build")).toBe(shell);
  access.forget("ada", "ada@build");
  expect(await access.shell("ada", "ada@build")).not.toBe(shell);
});

test("a linked computer signs in with the answers that the person gives here", async () => {
  const probed: unknown[] = [];
  const trial = trialAccess({}, [{ password: "open" }], {
    device: {
      probe: async (...given) => {
        // Drops the user id and keeps the device, the connection and the answers.
        probed.push(given.slice(1));
        const isIn = given[3].password === "open";
        return { code: isIn ? 0 : 255, stderr: "", prompts: ["Password: "] };
      },
      test: async () => "Darwin arm64\n",
    },
  });
  const access = trial.access();
  // A device gets only the name, host, port and key path; the id and folder stay here.
  const { id: _id, folder: _folder, ...connection } = saved;
  const way = { connection, answers: { trust: false, password: "open", hosts: [] } };
  expect(await access.onDevice("ada", "laptop", "ada@build")).toEqual(way);
  expect(probed).toEqual([
    ["laptop", connection, { trust: false, hosts: [] }],
    ["laptop", connection, way.answers],
  ]);
  // test() doesn't use the remembered way and the password wasn't saved, so the person is asked
  // once more.
  trial.answers.push({ password: "open" });
  const message = "Connected: Darwin arm64.";
  expect(await access.test("ada", saved, "laptop")).toEqual({ ok: true, message });
  expect(await access.test("ada", { ...saved, keyPath: "key" }, "laptop")).toEqual({
    ok: false,
    message: "Build server's key file must be a full path or start with ~/.",
  });
  // Everything went through the device, so the local ssh program was left alone.
  expect(trial.host.runs()).toBe(0);
});
