/*
 * Starts a real web server and the connection process of a desktop app, then checks which of the
 * device's things the server can use. The model address and the connector are each tried before
 * they are lent, while they are lent and after the loan is withdrawn, so both the permission and
 * its absence are seen to matter. A folder that isn't on the trusted list is refused, though it
 * exists. At the end the server restarts on the same data and port, and the connection process has
 * to find its way back without being told. The steps share one account, one workspace and one
 * lending file, so their order counts.
 */
import { randomUUID } from "node:crypto";
import { mkdir, realpath, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { trialFolder } from "@velmora/core/trial-folder";
import type { LendingChange } from "@velmora/protocol/lending-change";
import { newPersonalProviderId } from "@velmora/protocol/models";
import { ConnectionHost } from "@velmora/testkit/connection-host";
import { freePort } from "@velmora/testkit/free-port";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { expect, onTestFinished, test, vi } from "vitest";
import { buildRunner } from "../packages/runner/scripts/build.ts";
import { applyLending } from "../src/remote/lending/apply-lending.ts";
import { changeLending } from "../src/remote/lending/lending-file.ts";
import { followSession } from "./follow-session.ts";
import { startWebServer } from "./web-server.ts";

const program = new URL("../src/remote/main.ts", import.meta.url);
const toolServer = fileURLToPath(import.meta.resolve("@velmora/testkit/tool-server/main"));
/**
 * Runs the check again every 50 ms while it throws or rejects, and answers what the first
 * successful run gave. After 20 seconds the last failure fails the test.
 */
const until = <Result>(check: () => Result) => vi.waitFor(check, { timeout: 20_000, interval: 50 });

// The whole server starts twice, and the connection process, a runner and a connector beside it.
test("a server works with what a desktop app lends it, and with nothing else", {
  timeout: 90_000,
}, async () => {
  // Links are resolved up front because the paths below are used literally, in the trusted list
  // and in the expected refusal.
  const folder = await realpath(trialFolder());
  const inFolder = (...names: string[]) => join(folder, ...names);
  const [home, project, other] = [inFolder("home"), inFolder("shop"), inFolder("diary")];
  for (const each of [join(home, ".claude/skills/bake"), project, other]) {
    await mkdir(each, { recursive: true });
  }
  await writeFile(
    join(home, ".claude/skills/bake/SKILL.md"),
    "---\ndescription: Bakes\n---\nBake.",
  );
  await writeFile(join(project, "notes.md"), "Buy milk\n");
  // The diary folder exists but is left out here, so its refusal further down comes from this list
  // and not from a missing folder.
  await writeFile(inFolder("trusted.json"), JSON.stringify([project]));
  await buildRunner(inFolder("builds"));
  const models = await startModelServer({ rules: [{ reply: [{ text: "Hello!" }] }] });
  onTestFinished(() => models.close());

  // The port is chosen here, not by the server, because the second start has to be reachable under
  // the same address.
  const port = await freePort();
  const serverUrl = `http://127.0.0.1:${port}`;
  let server = await startWebServer(inFolder("server"), port);
  // Reads the variable when the test ends, so after the restart it closes the second server.
  onTestFinished(() => server.close());
  const { token } = await server.backend.accounts.setupLocal("Ada", { clientKind: "desktop" });

  const lendingFile = inFolder("lending.json");
  const device = { id: randomUUID(), name: "Zoë’s laptop", platform: "Linux" };
  const desktop = await ConnectionHost.start({
    program,
    serverUrl,
    device,
    env: {
      HOME: home,
      VELMORA_RUNNER_DIR: inFolder("builds"),
      VELMORA_TRUSTED_FOLDERS: inFolder("trusted.json"),
      VELMORA_LENDING_FILE: lendingFile,
      VELMORA_SCRATCH_DIR: inFolder("scratch"),
      VELMORA_SSH_DIR: inFolder("ssh"),
    },
  });
  onTestFinished(() => desktop.kill());
  // The message says nothing of the change itself, so the lending file has to be written before it
  // is sent.
  const lend = async (change: LendingChange) => {
    await changeLending(lendingFile, serverUrl, (lending) => applyLending(lending, change));
    desktop.tell({ kind: "lending" });
  };

  const stranger = desktop.connect("no-token");
  await expect(stranger.call("account.get", {})).rejects.toThrow("Sign in to continue.");
  // A token that the server refuses must neither register the device, as the empty list below
  // shows, nor keep the process from taking a valid one afterwards.
  desktop.tell({ kind: "token", token: "no-token" });
  const window = desktop.connect(token);
  expect(await window.call("account.devices", {})).toEqual([]);
  desktop.tell({ kind: "token", token });
  // Telling the token gives no answer to wait for, so the device list is polled until the device
  // is online.
  await until(async () =>
    expect(await window.call("account.devices", {})).toMatchObject([
      { name: device.name, online: true },
    ]),
  );

  const { id: workspaceId } = await until(() =>
    window.call("workspaces.addLocal", { path: project }),
  );
  const read = () => window.call("workspaces.readFile", { workspaceId, path: "notes.md" });
  expect(await until(read)).toMatchObject({ content: "Buy milk\n" });
  // The refusal names both the folder and the device, so this also checks that the device's name
  // reaches the message.
  await expect(window.call("workspaces.addLocal", { path: other })).rejects.toThrow(
    `${other} isn't a folder you opened in ${device.name}'s desktop app.`,
  );
  expect(await window.call("skills.list", {})).toMatchObject([{ name: "bake" }]);

  const id = newPersonalProviderId();
  const type = "openai-compatible";
  const baseUrl = models.url(type);
  const provider = { id, type, name: "Mine", baseUrl } as const;
  const reachesModels = async () =>
    (await window.call("personalProviders.test", provider)).status.ok;
  // The same provider is tested before and after the loan, and is not saved until it works. The
  // loan is thus the one thing that changes between the two results.
  expect(await reachesModels()).toBe(false);
  await lend({ kind: "http", id, baseUrl, allowed: true });
  await until(async () => expect(await reachesModels()).toBe(true));
  await window.call("personalProviders.save", provider);
  const chat = await window.call("sessions.create", { mode: "chat", model: `${id}/scripted` });
  // Following begins before the message is sent, so that the end of the answer can't be missed.
  const { idle } = await followSession(window, chat.id);
  await window.call("chat.send", { sessionId: chat.id, parts: [{ type: "text", text: "Hi" }] });
  await idle();
  const { messages } = await window.call("sessions.subscribe", { id: chat.id });
  expect(messages.at(-1)?.parts).toMatchObject([{ type: "text", text: "Hello!" }]);

  const connector = await window.call("connectors.save", {
    name: "tools",
    type: "stdio",
    command: process.execPath,
    args: [toolServer],
    env: { KEY: "a-long-key" },
  });
  // The loan is made from what the server answered, and carries the names of the environment keys
  // without the value given above.
  const { command, args, envKeys } = connector;
  const loan = {
    kind: "connector",
    id: connector.id,
    name: "tools",
    command,
    args,
    envKeys,
  } as const;
  const tryTools = () => window.call("connectors.test", { id: connector.id });
  expect(await tryTools()).toMatchObject({ state: "error" });
  await lend({ ...loan, allowed: true });
  await until(async () => expect(await tryTools()).toMatchObject({ state: "ready" }));

  await lend({ ...loan, allowed: false });
  // A withdrawal needs just the id; the address is not repeated.
  await lend({ kind: "http", id, allowed: false });
  // Tried once, without polling: the model address must be out of reach as soon as the withdrawal
  // has been told. The connector gets time to stop.
  expect(await reachesModels()).toBe(false);
  await until(async () => expect(await tryTools()).toMatchObject({ state: "error" }));

  await server.close();
  // Waits until the old connection has really ended, so that what follows can't be answered over
  // it.
  await window.closed;
  // Called while no server is listening. The call has to wait for the restart and then succeed,
  // instead of failing at once.
  const early = desktop.connect(token).call("account.get", {});
  // The same data folder keeps the account, the token and the workspace id valid, which the checks
  // below rely on.
  server = await startWebServer(inFolder("server"), port);
  expect(await early).toMatchObject({ name: "Ada" });
  const back = desktop.connect(token);
  await until(async () =>
    expect(await back.call("account.devices", {})).toMatchObject([{ online: true }]),
  );
  const file = await until(() =>
    back.call("workspaces.readFile", { workspaceId, path: "notes.md" }),
  );
  expect(file).toMatchObject({ content: "Buy milk\n" });
  // An orderly end gives exit code 0; the kill registered above is there for a test that fails
  // earlier.
  expect(await desktop.shutDown()).toBe(0);
});
