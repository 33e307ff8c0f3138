import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, realpathSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { buildRunner } from "../../../../runner/scripts/build.ts";
import { requireSession } from "../../agent/chat/require-session.ts";
import { trialFolder } from "../../trial-folder.ts";
import { ChatSandboxes } from "../chat/chat-sandboxes.ts";
import { trialBackend } from "./trial-backend.ts";

/** A desktop app's backend on a machine with runner builds. */
async function desktop() {
  const machine = realpathSync(trialFolder());
  const runnerDir = join(machine, "builds");
  await buildRunner(runnerDir);
  const folder = join(machine, "project");
  mkdirSync(folder);
  const folderTrusted = vi.fn();
  const env = { ...process.env, HOME: machine };
  const backend = await trialBackend({ runnerDir, env, folderTrusted });
  const ada = await backend.person("ada");
  const { id: userId } = await ada.call("account.get", {});
  return { backend, ada, userId, folder, machine, folderTrusted };
}

/** The runners that this test's machine runs now. */
function runners(machine: string): number[] {
  const list = execFileSync("ps", ["-A", "-o", "pid=,args="], { encoding: "utf8" });
  return list
    .split("\n")
    .filter((line) => line.includes(join(machine, "builds")))
    .map((line) => Number.parseInt(line, 10));
}

test("a folder is added, worked in, survives its runner's end, and is removed", async () => {
  const { backend, ada, userId, folder, machine, folderTrusted } = await desktop();
  const { workspaces } = backend.services;
  const changes = ada.hear("workspaces.changed");

  const added = await ada.call("workspaces.addLocal", { path: folder });
  expect(added).toMatchObject({ name: "project", root: folder, available: true, trusted: true });
  expect(await ada.call("workspaces.addLocal", { path: folder })).toEqual(added);
  expect(await ada.call("workspaces.list", {})).toEqual([added]);
  expect(folderTrusted).toHaveBeenCalledWith(folder);
  const session = await ada.call("sessions.create", { mode: "code", workspaceId: added.id });
  expect(session.workspaceId).toBe(added.id);

  // Together, as the tools of two sessions open it.
  const [open, again] = await Promise.all([
    workspaces.open(userId, added.id),
    workspaces.open(userId, added.id),
  ]);
  expect(again).toBe(open);
  const [runner, ...others] = runners(machine);
  expect([runner, others]).toEqual([expect.any(Number), []]);

  process.kill(runner as number, "SIGKILL");
  // A call that is on its way in that moment may fail.
  const write = () => open.runner.call("fs.write", { path: "notes.txt", content: "back" });
  await vi.waitFor(write, { timeout: 10_000 });
  expect(readFileSync(join(folder, "notes.txt"), "utf8")).toBe("back");

  await ada.call("workspaces.remove", { id: added.id });
  expect(runners(machine)).toEqual([]);
  expect(changes.at(-1)).toEqual([]);
  await expect(open.runner.call("sys.ping", {})).rejects.toThrow("no longer exists");
});

test("a session without a folder gets an empty one, which goes with it", async () => {
  const { backend, ada, userId, machine } = await desktop();
  const { services } = backend;
  const code = await ada.call("sessions.create", { mode: "code", scratch: {} });
  const chat = await ada.call("sessions.create", { mode: "chat" });
  const row = await requireSession(services.sessions, chat.id);
  const sandbox = await new ChatSandboxes(services).open(row);
  expect(sandbox.sandbox).toEqual({ confined: process.platform === "darwin" });

  const listed = await ada.call("workspaces.list", {});
  expect(listed.map(({ id, scratch }) => [id, scratch])).toEqual([
    [sandbox.id, true],
    [code.workspaceId, true],
  ]);
  await services.workspaces.open(userId, code.workspaceId ?? "");
  expect(runners(machine)).toHaveLength(2);
  await ada.call("sessions.delete", { id: code.id });
  expect(await ada.call("workspaces.list", {})).toMatchObject([{ id: sandbox.id }]);
  await services.workspaces.dispose();
  expect(runners(machine)).toEqual([]);
});

test("what isn’t there can’t be trusted, and removing it changes nothing", async () => {
  const { ada } = await desktop();
  const nothing = { id: "unknown" };
  await expect(ada.call("workspaces.trust", nothing)).rejects.toMatchObject({
    data: { code: "not_found" },
    message: "This workspace no longer exists.",
  });
  expect(await ada.call("workspaces.remove", nothing)).toEqual({ ok: true });
  await expect(ada.call("workspaces.addLocal", { path: "/no/such" })).rejects.toMatchObject({
    data: { code: "workspace_unavailable" },
  });
});
