// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references look like that.
import { mkdirSync, realpathSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { connectorFingerprint } from "@velmora/core/connectors/connector-fingerprint";
import { trialFolder } from "@velmora/core/trial-folder";
import { RunnerClient } from "@velmora/core/workspaces/runner-client";
import { trialSshHost } from "@velmora/core/workspaces/ssh/trial-ssh-host";
import { type DeviceLending, NO_LENDING } from "@velmora/protocol/device-lending";
import { DeviceHello } from "@velmora/protocol/device-link";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { expect, test, vi } from "vitest";
import { buildRunner } from "../../packages/runner/scripts/build.ts";
import { type DeviceServicesOptions, deviceServices } from "./device-services.ts";

const until = <Result>(check: () => Result) => vi.waitFor(check, 10_000);

const toolServer = fileURLToPath(import.meta.resolve("@velmora/testkit/tool-server/main"));

function start(given: Partial<DeviceServicesOptions> = {}) {
  const machine = realpathSync(trialFolder());
  const home = join(machine, "home");
  mkdirSync(join(home, ".ssh"), { recursive: true });
  let lending = NO_LENDING;
  const clock = { time: 1000 };
  const services = deviceServices({
    deviceName: "Laptop",
    lending: async () => lending,
    scratchDir: join(machine, "scratch"),
    runnerDir: null,
    ssh: "ssh",
    sshDir: join(machine, "ssh"),
    trustedFolders: async () => [],
    home,
    fetch: async () => Promise.reject(new Error("Nothing answers.")),
    env: { SET: "here" },
    // Stands still unless a test moves it, so that time limits can be met to the millisecond.
    now: () => clock.time,
    ...given,
  });
  // Changes what later lookups of the lending see, but notifies no one; tests that need running
  // channels to hear of it call `lendingChanged` themselves.
  const lend = (change: Partial<DeviceLending>) => {
    lending = { ...lending, ...change };
  };
  return { machine, home, services, lend, clock };
}

test("a server makes scratch folders only while they are lent, and gets runners only in these", async () => {
  const { machine, services, lend } = start();
  const create = () =>
    services.request({ op: "scratch.create", user: "ada", name: "scratch-2026-01-02-abcdef" });
  await expect(create()).rejects.toMatchObject({
    code: "refused",
    message:
      "Sessions without a folder aren't allowed on Laptop: allow them in the desktop app there.",
  });
  lend({ scratch: true });
  const root = join(machine, "scratch/ada/scratch-2026-01-02-abcdef");
  expect(await create()).toEqual({ root });
  expect(statSync(root).mode & 0o777).toBe(0o700);
  // The name is taken, and an existing folder isn't handed out a second time.
  await expect(create()).rejects.toThrow("EEXIST");
  // Git's search for a repository stops below this folder, so a session doesn't end up in one that
  // happens to lie above it.
  const ceiling = { GIT_CEILING_DIRECTORIES: join(machine, "scratch/ada") };
  expect(await services.scratchEnv(root)).toEqual(ceiling);
  // Being near a scratch folder isn't enough: the folders above the session's and one inside it
  // are turned down as well.
  for (const folder of [machine, join(root, ".."), join(root, "../.."), join(root, "src")]) {
    expect(await services.scratchEnv(folder)).toBeNull();
  }
  lend({ scratch: false });
  expect(await services.scratchEnv(root)).toBeNull();
});

test("connectors are read for two minutes after the person asked for it", async () => {
  const { home, services, clock } = start();
  const mcpServers = { notes: { command: "notes" } };
  writeFileSync(join(home, ".claude.json"), JSON.stringify({ mcpServers }));
  const read = () => services.request({ op: "mcp.import" });
  const refusal = `Open "Import from Claude Code" in the desktop app on Laptop to import from there.`;
  await expect(read()).rejects.toThrow(refusal);
  services.allowImport();
  // Allowed at 1000, the import still works at 121,000 and is refused at 121,001. The two reads in
  // between show that reading neither uses up the permission nor extends it.
  clock.time += 120_000;
  expect(await read()).toMatchObject([{ name: "notes" }]);
  expect(await read()).toHaveLength(1);
  clock.time += 1;
  await expect(read()).rejects.toThrow(refusal);
});

test("the desktop says what it offers, and which browsers are connected to it", async () => {
  const ids = Array.from(
    { length: 10 },
    (_, index) => `6f0c1a52-0b8e-4f5e-9d5c-0d9b6b7f2a1${index}`,
  );
  // Two entries that aren't ids come first, one of them with the right length of 36. They must be
  // dropped before the list is cut to eight, or valid ids would lose their places.
  const browser = vi.fn(
    async (): Promise<unknown> => ({
      installIds: ["short", "-".repeat(36), ...ids],
    }),
  );
  const { services } = start({ browser });
  const hello = DeviceHello.parse(await services.hello());
  expect(hello.browserInstalls).toEqual(ids.slice(0, 8));
  expect(hello.services.join()).toBe("runner,scratch,ssh,http,ws,mcp,home,browser");
  // A bridge that fails costs just the browser list; the rest of the hello is still given.
  browser.mockRejectedValue(new Error("No bridge."));
  expect(await services.hello()).not.toHaveProperty("browserInstalls");
  // Nothing that controls the computer was passed to `start`, so the request is `unsupported` and
  // not `refused`.
  const call = services.request({ op: "computer", sessionId: "s", method: "available" });
  await expect(call).rejects.toMatchObject({ code: "unsupported" });
});

test("what isn't lent is refused, and what only looks around is not", async () => {
  const { home, services, lend } = start();
  writeFileSync(join(home, ".ssh/config"), "Host box *.example\n");
  lend({ home: false });
  await expect(services.request({ op: "home.scan" })).rejects.toMatchObject({ code: "refused" });
  const read = services.request({ op: "home.read", path: join(home, "a.md") });
  await expect(read).rejects.toThrow("Laptop doesn't share the config in its home folder");
  // The pattern `*.example` names no single host, so it is left out.
  expect(await services.request({ op: "ssh.hosts" })).toEqual(["box"]);
  expect(await services.request({ op: "providers.detect" })).toEqual([]);
  expect(await services.request({ op: "images.detect" })).toEqual([]);
});

test("an SSH host is reached while it is lent, and gets its runner once", async () => {
  const host = trialSshHost({ password: "open", unknownKeys: ["good", "other"] });
  const runnerDir = join(trialFolder(), "builds");
  await buildRunner(runnerDir);
  const { services, lend, clock } = start({ ssh: host.ssh, runnerDir });
  const connection = { name: "Box", host: "box", port: null, keyPath: null };
  const probe = (answers: object) =>
    services.request({ op: "ssh.probe", connection, answers: { trust: true, ...answers } });
  await expect(probe({})).rejects.toThrow(
    "box isn't an SSH host you use from Laptop: choose it in the desktop app there first.",
  );
  lend({ ssh: ["box"] });
  // 255 is how ssh itself reports a failure, here without a password; with one, the next probe
  // ends with 0.
  expect(await probe({ fingerprint: "SHA256:good" })).toMatchObject({ code: 255 });
  expect(await probe({ fingerprint: "SHA256:other", password: "open" })).toMatchObject({ code: 0 });

  const answers = { trust: false, password: "open" };
  const system = await services.request({ op: "ssh.test", connection, answers });
  expect(system).toMatch(/^(Linux|Darwin) /);
  const begin = () =>
    services.start({ kind: "ssh", connection, answers, root: host.home, env: {} }, () => {});
  // Begun together, both need the runner on the host, and they have to share one upload rather
  // than each make their own.
  const channels = await Promise.all([begin(), begin()]);
  const uploads = () => host.commands().filter((command) => command.includes("cat >")).length;
  expect(uploads()).toBe(1);
  const [runner] = await Promise.all(channels.map((channel) => RunnerClient.connect(channel)));
  expect(runner?.info.roots).toEqual([host.home]);

  // Makes the runners ten seconds old before they end, so they don't count as having ended too
  // soon. In `runBriefly` the clock stands still, and the age is 0.
  clock.time += 10_000;
  lend({ ssh: [] });
  await services.lendingChanged();
  await Promise.all(channels.map(({ closed }) => closed));
  await expect(begin()).rejects.toMatchObject({ code: "refused" });
  lend({ ssh: ["box"] });
  /** How many commands it took on the host. */
  const runBriefly = async () => {
    const before = host.commands().length;
    const channel = await begin();
    await RunnerClient.connect(channel);
    channel.kill();
    await channel.closed;
    return host.commands().length - before;
  };
  // One command is enough to start the runner, as the host was already looked at and has its
  // build.
  expect(await runBriefly()).toBe(1);
  // One that ends so soon may be broken, so the host is looked at again.
  expect(await runBriefly()).toBeGreaterThan(1);

  // The loan ends after the start has begun, and without a call to `lendingChanged`: the start
  // itself must notice and end the channel.
  const late = begin();
  await nextTurn();
  lend({ ssh: [] });
  await (await late).closed;
});

test("a connector runs as exactly the program that the person allowed", async () => {
  const { services, lend } = start();
  const allowed = { command: process.execPath, args: [toolServer] };
  // Covers the command, its arguments and the names of the variables, not their values. The order
  // in `env` doesn't matter, as some calls below give B before A and still match.
  const fingerprint = connectorFingerprint(allowed.command, allowed.args, ["A", "B"]);
  lend({ connectors: [{ id: "c", name: "tools", fingerprint }] });
  const log: string[] = [];
  const begin = (env: Record<string, string>, more: Partial<typeof allowed> = {}) => {
    const service: DeviceStart = { kind: "mcp", connectorId: "c", ...allowed, ...more, env };
    return services.start(service, (line) => log.push(line));
  };
  const refusal = "Laptop doesn't run that connector: allow it in Customize › Connectors";
  // One name missing, one too many, and other arguments: each makes a different fingerprint than
  // the allowed one.
  await expect(begin({ A: "" })).rejects.toThrow(refusal);
  await expect(begin({ A: "", B: "", C: "" })).rejects.toThrow(refusal);
  await expect(begin({ A: "", B: "" }, { args: [] })).rejects.toThrow(refusal);
  // The names match, so this gets past the permission and fails at the values. Both unknown
  // references are told at once, and `SET` isn't among them.
  await expect(begin({ B: "${NONE}${secret:key}", A: "${SET}" })).rejects.toMatchObject({
    code: "failed",
    message: "Laptop has no NONE, secret:key in its environment.",
  });

  // `:-x` gives a value to fall back on, so the missing `NONE` is no error here.
  const channel = await begin({ B: "${NONE:-x}", A: "${SET}" });
  const lines: string[] = [];
  channel.onLine((line) => lines.push(line));
  // Not JSON, so it must be dropped without ending the channel; the ping after it gets the one
  // line that comes back.
  channel.send("no message");
  channel.send('{"jsonrpc":"2.0","id":1,"method":"ping"}');
  await until(() => expect(lines.map((line) => JSON.parse(line))).toMatchObject([{ id: 1 }]));
  lend({ connectors: [] });
  await services.lendingChanged();
  await channel.closed;

  // Allowed by its fingerprint, but there is nothing to run: the start has to reject instead of
  // giving a channel that ends at once.
  const missing = connectorFingerprint("no-such-program", [], []);
  lend({ connectors: [{ id: "c", name: "tools", fingerprint: missing }] });
  await expect(begin({}, { command: "no-such-program", args: [] })).rejects.toMatchObject({
    code: "failed",
    message: expect.stringContaining("no-such-program didn't start on Laptop: "),
  });
});
