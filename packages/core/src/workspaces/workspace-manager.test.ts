/*
 * Runs the workspace manager against real folders, git repositories and runner processes, with a
 * trial manager standing in for the machine, an SSH host and linked devices. The tests follow a
 * folder's life: it is added once per person and machine, opened, served by a runner that may be
 * replaced underneath it, and at last forgotten or removed. Two accounts, `ada` and `ben`, show
 * that one can't touch the other's folders. Steps within a test build on each other, so their
 * order matters.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { ScriptedClock } from "../scripted-clock.ts";
import { trialDevice } from "./devices/trial-device.ts";
import type { RemoteShell } from "./ssh/remote-shell.ts";
import { trialManager } from "./trial-manager.ts";

describe("adding a folder", () => {
  test("keeps the top of its repository, once", async () => {
    const { manager, machine } = await trialManager();
    const inner = join(machine, "site", "src");
    mkdirSync(inner, { recursive: true });
    execFileSync("git", ["init", "-q", dirname(inner)]);
    const added = await manager.addLocal("ada", inner);
    expect(added).toMatchObject({ root: dirname(inner), name: "site", scratch: false });
    // The folder inside and the top itself lead to the same root, so the second call finds the row
    // of the first. Rows belong to one account, which is why `ben` gets an id of his own below.
    expect((await manager.addLocal("ada", dirname(inner))).id).toBe(added.id);
    expect((await manager.addLocal("ben", inner)).id).not.toBe(added.id);
    const missing = join(machine, "missing");
    await expect(manager.addLocal("ada", missing)).rejects.toThrow(`Can't open ${missing}: `);
    // Neither the folder that couldn't be opened nor the one `ben` added shows up here.
    expect(await manager.list("ada")).toEqual([added]);

    // A repository that claims the folders around it gets no more than its own.
    const greedy = join(machine, "greedy");
    execFileSync("git", ["init", "-q", greedy]);
    // With this setting git names `machine` as the top of the working tree, which would widen the
    // folder to everything around the repository.
    execFileSync("git", ["-C", greedy, "config", "core.worktree", machine]);
    expect((await manager.addLocal("ada", greedy)).root).toBe(greedy);
  });

  test("on a server needs the person's computer, and tells two of them apart", async () => {
    const { manager, links, machine } = await trialManager({ isServer: true });
    const refusal = "This server does not run commands on its own machine.";
    await expect(manager.addLocal("ada", machine)).rejects.toThrow(refusal);
    // Naming a device isn't enough: `laptop` has no link yet, so the refusal is the same as
    // without one.
    await expect(manager.addLocal("ada", machine, "laptop")).rejects.toThrow(refusal);
    for (const id of ["laptop", "desk"]) {
      trialDevice((socket) => links.attach("ada", id, socket), { trusted: [machine] });
    }
    const first = await manager.addLocal("ada", machine, "laptop");
    const second = await manager.addLocal("ada", machine, "desk");
    // Both devices hold the same path, and the device is part of what identifies a folder. Adding
    // it again from `laptop` finds the first row.
    expect([first, second]).toMatchObject([{ deviceId: "laptop" }, { deviceId: "desk" }]);
    expect((await manager.addLocal("ada", machine, "laptop")).id).toBe(first.id);
    // The device itself has a say in this: it was set up to open `machine`, and the root folder
    // isn't among what it trusts.
    await expect(manager.addLocal("ada", "/", "laptop")).rejects.toThrow(
      "Can't open /: / isn't a folder you opened in the laptop's desktop app.",
    );
  });
});

describe("scratch folders", () => {
  test("are forgotten with their last session, or become the person's own", async () => {
    const { manager, database } = await trialManager();
    const [kept, used, unused] = await Promise.all([
      manager.addScratch("ada", {}),
      manager.addScratch("ada", {}),
      manager.addScratch("ada", {}),
    ]);
    expect(kept).toMatchObject({ scratch: true, trusted: true });
    expect(basename(kept.root)).toMatch(/^scratch-\d{4}-\d\d-\d\d-[0-9a-f]{6}$/);
    // The parent that holds the account's scratch folders is open to its owner alone.
    expect(statSync(dirname(kept.root)).mode & 0o777).toBe(0o700);
    // Adding a scratch folder by hand keeps its row and id but clears `scratch`, so the clean-up
    // further down passes over it.
    expect(await manager.addLocal("ada", kept.root)).toEqual({ ...kept, scratch: false });

    // The session belongs to `ben` although the folder is ada's, since a folder counts as used
    // whichever account the session is under.
    database.run(
      `INSERT INTO sessions (id, user_id, mode, workspace_id, created_at, updated_at)
        VALUES ('s', 'ben', 'code', ?, 1, 1)`,
      used.id,
    );
    // One id for each case: kept as an ordinary folder, used by a session, unused, the same one
    // repeated, and one without a row. Just `unused` qualifies, and for `ben` none does, as he
    // owns none of them. The third call answers false because the second has already removed it.
    const ids = [kept.id, used.id, unused.id, unused.id, "unknown"];
    expect(await manager.forgetScratch("ben", ids)).toBe(false);
    expect(await manager.forgetScratch("ada", ids)).toBe(true);
    expect(await manager.forgetScratch("ada", ids)).toBe(false);
    expect((await manager.list("ada")).map(({ id }) => id).sort()).toEqual(
      [kept.id, used.id].sort(),
    );
    // Forgetting takes the folder off the list and leaves it on the disk.
    expect(existsSync(unused.root)).toBe(true);
  });

  test("keep git from the repository around them, on every machine", async () => {
    const { manager, machine } = await trialManager();
    // Git looks for a repository in the folders above, so without a stop it would answer for this
    // one from a folder below it.
    execFileSync("git", ["init", "-q", machine]);
    const folders = await Promise.all([
      manager.addScratch("ada", {}),
      manager.addChatSandbox("ada"),
      manager.addScratch("ada", { sshHost: "devbox" }),
    ]);
    for (const { id } of folders) {
      const { runner } = await manager.open("ada", id);
      const status = await runner.call("proc.exec", { argv: ["git", "status"] });
      expect(status.stderr).toContain("not a git repository");
    }
  });

  test("are made by the person's computer where a server has none", async () => {
    const { manager, links } = await trialManager({ isServer: true });
    await expect(manager.addScratch("ada", {})).rejects.toThrow("Sessions without a folder need");
    await expect(manager.addChatSandbox("ada")).rejects.toThrow("Chats here have no sandbox.");
    // The device answers with a Windows path, which shows that the server keeps the root it is
    // told instead of building one with its own separators.
    const answers = {
      "scratch.create": ({ user, name }: { user: string; name: string }) => ({
        root: `C:\\scratch\\${user}\\${name}`,
      }),
    };
    trialDevice((socket) => links.attach("ada", "laptop", socket), { answers });
    const folder = await manager.addScratch("ada", { deviceId: "laptop" });
    expect(folder.root).toBe(`C:\\scratch\\ada\\${folder.name}`);
  });
});

test("SSH hosts are browsed and worked on through one runner each", async () => {
  const { manager, machine, hostHome } = await trialManager();
  mkdirSync(join(hostHome, "projects", "site"), { recursive: true });
  // Has to be absent from `dirs` below, as names that start with a dot are left out.
  mkdirSync(join(hostHome, ".cache"));
  const browse = (path?: string) => manager.browseRemote("ada", "devbox", path);
  // The runner was put there, in a folder that isn't shown.
  const home = { path: hostHome, home: hostHome, dirs: ["projects"] };
  // No path, a blank one and both forms of the tilde all mean the home folder.
  for (const path of [undefined, " ", "~", "~/"]) expect(await browse(path)).toEqual(home);
  const projects = { path: join(hostHome, "projects"), home: hostHome, dirs: ["site"] };
  // A relative path starts at the home folder, and a slash at the end makes no difference.
  for (const path of ["projects", "~/projects", `${hostHome}/projects/`]) {
    expect(await browse(path)).toEqual(projects);
  }
  await expect(browse("gone")).rejects.toThrow(`Can't open ${hostHome}/gone on devbox: `);
  // A leading dash would let `ssh` read the host as an option, so the name is refused before
  // anything connects.
  await expect(manager.browseRemote("ada", "-oProxyCommand=x")).rejects.toThrow("Use a host from");

  const make = (parent: string, name: string) =>
    manager.createRemoteFolder("ada", "devbox", parent, name);
  for (const name of ["a/b", "..", ".", "  ", "a\\b"]) {
    await expect(make("~", name)).rejects.toThrow("Use a folder name without slashes.");
  }
  // Unlike browsing, making a folder doesn't take a parent relative to the home folder;
  // `~/projects` is fine. The spaces around the new name are trimmed, and a name that exists
  // already fails.
  await expect(make("projects", "shop")).rejects.toThrow("must be an absolute path");
  expect(await make("~/projects", " shop ")).toBe(join(hostHome, "projects", "shop"));
  await expect(make("~/projects", "shop")).rejects.toThrow("Can't create");

  const site = await manager.addSsh("ada", "devbox", "~/projects/site");
  expect(site).toMatchObject({ kind: "ssh", host: "devbox", root: `${hostHome}/projects/site` });
  // The path is resolved against the root of `site`, not against the home folder: `projects/site`
  // and `../shop` give `projects/shop`.
  const shop = await manager.openFrom("ada", site.id, "../shop");
  expect(shop).toMatchObject({ host: "devbox", root: `${hostHome}/projects/shop` });
  expect(await shop.runner.call("fs.list", { path: "." })).toMatchObject({ entries: [] });
  const scratch = await manager.addScratch("ada", { sshHost: "devbox" });
  expect(scratch.root).toBe(`${hostHome}/.velmora/scratch-workspaces/ada/${scratch.name}`);
  // Adding a host's scratch folder by its path finds the known row and leaves it a scratch folder,
  // whereas `addLocal` would turn it into an ordinary one.
  expect(await manager.addSsh("ada", "devbox", scratch.root)).toEqual(scratch);
  expect(existsSync(join(machine, "scratch"))).toBe(false);
});

test("a session moves within one machine, and only to the person's own folders", async () => {
  const { manager, machine } = await trialManager();
  for (const name of ["site", "shop"]) mkdirSync(join(machine, name));
  const site = await manager.addLocal("ada", join(machine, "site"));
  const shop = await manager.openFrom("ada", site.id, "../shop");
  expect(shop.root).toBe(join(machine, "shop"));
  await expect(manager.openFrom("ada", site.id, "../gone")).rejects.toThrow("Can't open");
  expect(await manager.moveTarget("ada", site.id, shop.id)).toMatchObject({
    from: { id: site.id },
    to: { id: shop.id },
  });

  const away = await manager.addSsh("ada", "devbox", machine);
  const chat = await manager.addChatSandbox("ada");
  const codespace = await manager.addCodespace("ada", "space", machine, false);
  // Each row has the folder to leave, the folder to enter and the refusal. The chat's folder is
  // refused as a scratch folder, a check that comes before the one for the same computer.
  const refusals = [
    ["unknown", shop.id, "This session has no folder to move from."],
    [site.id, "unknown", "That folder is no longer in your list."],
    [site.id, codespace.id, "A codespace is one repository. Start a new session"],
    [site.id, chat.id, "That folder belongs to another session."],
    [site.id, away.id, "That folder is on another computer."],
  ] as const;
  for (const [from, to, refusal] of refusals) {
    await expect(manager.moveTarget("ada", from, to)).rejects.toThrow(refusal);
  }
  // The folder to leave is looked up among ben's own, so the refusal is that of an unknown id.
  await expect(manager.moveTarget("ben", site.id, shop.id)).rejects.toThrow("has no folder");
  await expect(manager.openFrom("ada", codespace.id, "..")).rejects.toThrow("is one repository");
});

describe("an open folder", () => {
  test("goes on with a new runner, which its listeners hear too", async () => {
    const { manager, machine } = await trialManager();
    const { id } = await manager.addLocal("ada", machine);
    const folder = await manager.open("ada", id);
    const heard: string[] = [];
    const stop = folder.runner.on("shell.output", ({ chunk }) => heard.push(chunk));
    const say = async (text: string) => {
      // Asked for on each call instead of being kept, because the runner that knew the earlier
      // shell is killed in between.
      const shellId = await folder.shellFor("session");
      const command = `echo ${text}`;
      await folder.runner.call("shell.exec", { shellId, command, execId: text });
    };
    // The parent of this `sh` is the runner itself, so the call ends its own runner and can't be
    // answered.
    const kill = () => folder.runner.call("proc.exec", { argv: ["sh", "-c", "kill -9 $PPID"] });

    await say("one");
    await expect(kill()).rejects.toThrow("Runner exited");
    await say("two");
    stop();
    await say("three");
    expect(heard.join("")).toBe("one\ntwo\n");
    // Opening again gives the very object that was held all along, although its runner is a
    // different process by now.
    expect(await manager.open("ada", id)).toBe(folder);
  });

  test("waits a while for the computer that holds it", async () => {
    const clock = new ScriptedClock();
    const { manager, links, machine } = await trialManager({ isServer: true, clock });
    const connect = () =>
      trialDevice((socket) => links.attach("ada", "laptop", socket), { trusted: [machine] });
    const laptop = connect();
    const { id, name } = await manager.addLocal("ada", machine, "laptop");
    const folder = await manager.open("ada", id);

    laptop.disconnect();
    await vi.waitUntil(() => !links.online("ada", "laptop"));
    const away = `${name} is on a device that isn't connected.`;
    // Opening refuses at once, while a call on a folder that is already open waits for the device
    // to come back.
    await expect(manager.open("ada", id)).rejects.toThrow(away);
    const before = clock.now();
    await expect(folder.runner.call("sys.ping", {})).rejects.toThrow(away);
    // The device is checked every 500 ms until 20,000 ms have passed, so the scripted clock moves
    // by 40 sleeps and the 41st check gives up.
    expect(clock.now() - before).toBe(20_000);
    // The signal is looked at before the device, so its own reason comes out and not the message
    // about the device.
    const signal = AbortSignal.abort(new Error("Stopped."));
    await expect(folder.runner.call("sys.ping", {}, { signal })).rejects.toThrow("Stopped.");

    // Not awaited yet: the call has to be waiting already when the device connects again.
    const call = folder.runner.call("fs.stat", { path: "." });
    connect();
    expect(await call).toMatchObject({ type: "dir" });
  });

  test("has no runner once nothing used it for a quarter of an hour", async () => {
    // Just these two are faked, so that processes and pipes go on in real time while the idle time
    // is skipped.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    const { manager, machine } = await trialManager();
    const { id } = await manager.addLocal("ada", machine);
    const { runner, shellFor } = await manager.open("ada", id);
    // The parent of the shell is the runner, so the number changes once another process serves the
    // same `runner` object.
    const pidOf = async () =>
      (await runner.call("proc.exec", { argv: ["sh", "-c", "echo $PPID"] })).stdout.trim();
    const pid = await pidOf();
    const quarter = () => vi.advanceTimersByTimeAsync(15 * 60_000);

    const shellId = await shellFor("session");
    // Opening a pipe to read blocks until something writes to it, which keeps this command running
    // in the background for as long as the test wants. Meanwhile the runner counts as used and
    // outlives the first quarter of an hour.
    const server = { shellId, command: "read line < pipe", background: true };
    execFileSync("mkfifo", [join(machine, "pipe")]);
    await runner.call("shell.exec", server);
    await quarter();
    expect(await pidOf()).toBe(pid);

    execFileSync("sh", ["-c", "echo done > pipe"], { cwd: machine });
    // Tried repeatedly, since the runner may not have noticed the end of the command when the
    // first quarter is over.
    const isReplaced = async () => {
      await quarter();
      return (await pidOf()) !== pid;
    };
    await vi.waitUntil(isReplaced, { timeout: 10_000 });
  });

  test("learns at once that the person trusts it or removed it", async () => {
    const waking: unknown[] = [];
    const { manager, machine } = await trialManager({
      wakeCodespace: async (_userId, _name, onWaking) => onWaking(),
      codespaceWaking: (_id, isWaking) => waking.push(isWaking),
    });
    const { id, trusted } = await manager.addCodespace("ada", "space", machine, false);
    const folder = await manager.open("ada", id);
    // Opening had to wake the codespace, which was announced once when it began and once when it
    // was over.
    expect([trusted, folder.trusted, waking]).toEqual([false, false, [true, false]]);
    await expect(manager.trust("ben", id)).rejects.toThrow("This workspace no longer exists.");
    expect(await manager.trust("ada", id)).toMatchObject({ id, trusted: true });
    // The object opened earlier changes too, without being opened again.
    expect(folder.trusted).toBe(true);
    // Adding it again takes nothing back.
    expect(await manager.addCodespace("ada", "space", machine, false)).toMatchObject({
      id,
      trusted: true,
    });
    await manager.remove("ben", id);
    // Removing someone else's folder does nothing, so its runner still answers.
    expect(await folder.runner.call("sys.ping", {})).toEqual({});
    await manager.remove("ada", id);
    await expect(folder.runner.call("sys.ping", {})).rejects.toThrow("no longer exists");
  });
});

test("a host that failed is tried anew, and a backend that ends starts nothing more", async () => {
  // The first connection takes this shell, which exits with 1 at once; the list is empty after
  // that, and later ones get a working `sh`. The second `addSsh` succeeds because the failed
  // connection isn't held on to.
  const shells: RemoteShell[] = [{ command: "false", args: [], label: "devbox" }];
  const { manager, hostHome } = await trialManager({
    sshShell: async () =>
      shells.pop() ?? { command: "sh", args: ["-c"], label: "devbox", env: { HOME: hostHome } },
  });
  await expect(manager.addSsh("ada", "devbox", hostHome)).rejects.toThrow("devbox failed (exit 1)");
  const { id } = await manager.addSsh("ada", "devbox", hostHome);
  const folder = await manager.open("ada", id);
  await manager.dispose();
  // An open folder would otherwise get a new runner for this call, as it does after a crash.
  await expect(folder.runner.call("sys.ping", {})).rejects.toThrow("Runner exited");
});
