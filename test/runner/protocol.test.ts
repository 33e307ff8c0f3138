/*
 * Speaks to a runner both in raw JSON lines and through the typed client, once for each entry in
 * `reaches`. One fixture serves both tests and gives them the workspace folder, but each case
 * opens a channel of its own, so it can end that runner while the fixture's client stays connected
 * for `stop`. The raw test is one conversation whose order matters, and the other watches files
 * grow to learn which processes are still alive.
 */
import { join } from "node:path";
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import { RunnerClient } from "@velmora/core/workspaces/runner-client";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { isWorking, RunnerFixture, reaches, until, working } from "./start-runner.ts";

describe.each(reaches)("a runner over %s", (reach) => {
  let fixture: RunnerFixture;
  beforeAll(async () => {
    fixture = await RunnerFixture.start(reach);
  });
  afterAll(() => fixture.stop());

  test("answers each message as the protocol says", async () => {
    const channel = await fixture.channel();
    const answers: { id: number | null; error?: { code: number; data?: unknown } }[] = [];
    channel.onLine((line) => answers.push(JSON.parse(line)));
    // The count is taken before sending, so an answer that comes at once still ends the wait. This
    // pairs a line with its answer only while no other answer is due.
    const ask = async (line: string) => {
      const count = answers.length;
      channel.send(line);
      await until(() => answers.length > count);
      return answers.at(-1);
    };
    const request = (id: number, method: string, params?: object) =>
      ask(JSON.stringify({ id, method, params }));
    const error = (id: number | null, code: number) => ({ id, error: { code } });

    expect(await request(1, "sys.ping")).toMatchObject(error(1, RunnerErrorCode.NotInitialized));
    // A refused handshake must leave the channel open and uninitialized, so that request 3 can
    // still succeed on it.
    const mismatch = await request(2, "initialize", { protocolVersion: 2 });
    expect(mismatch).toMatchObject(error(2, RunnerErrorCode.VersionMismatch));
    expect(mismatch?.error?.data).toEqual({
      runnerProtocolVersion: 1,
      runnerVersion: expect.any(String),
    });
    expect(await request(3, "initialize", { protocolVersion: 1 })).toMatchObject({
      result: { roots: [fixture.root], os: process.platform, pathSep: "/" },
    });
    expect(await request(4, "sys.ping")).toEqual({ jsonrpc: "2.0", id: 4, result: {} });
    // Plain objects inherit `toString`, so a bare lookup by name would find a function here.
    expect(await request(5, "toString")).toMatchObject(error(5, RunnerErrorCode.MethodNotFound));
    expect(await request(6, "fs.read")).toMatchObject(error(6, RunnerErrorCode.InvalidParams));
    // JSON carries the NUL as an escape, so the line parses and the refusal has to come from the
    // check of the path.
    expect(await request(7, "fs.stat", { path: "a\0b" })).toMatchObject(
      error(7, RunnerErrorCode.InvalidParams),
    );
    expect(await ask("{")).toMatchObject(error(null, RunnerErrorCode.ParseError));
    expect(await ask("[]")).toMatchObject(error(null, RunnerErrorCode.InvalidRequest));

    // Sent without `ask`, as no answer comes while the command sleeps. The cancel has no id and
    // gets no answer of its own, so the next line is the one for 8.
    channel.send('{"id":8,"method":"proc.exec","params":{"argv":["sleep","60"]}}');
    expect(await ask('{"method":"$/cancel","params":{"id":8}}')).toMatchObject(
      error(8, RunnerErrorCode.Cancelled),
    );
    expect(await request(9, "shutdown")).toMatchObject({ id: 9, result: {} });
    expect(await channel.closed).toEqual({ code: 0, signal: null });
  });

  test.each(["shutdown", "a killed link"])("takes all it started with it at %s", async (end) => {
    const channel: LineChannel = await fixture.channel();
    const runner = await RunnerClient.connect(channel);
    const { shellId } = await runner.call("shell.open", {});
    // The end is part of each name, as in `job-a-killed-link`, so the second case can't mistake
    // files of the first for its own.
    const files = ["server", "job", "session", "detached"].map(
      (name) => `${name}-${end.replaceAll(" ", "-")}`,
    );
    const [server = "", job = "", session = "", detached = ""] = files;
    // One is left behind by a command that has ended and has a session of its own, one runs in a
    // group of its own.
    await runner.call("shell.exec", { shellId, command: `setsid sh -c '${working(server)}' &` });
    // `set -m` puts the background loop in a process group of its own, and `wait` keeps the
    // command itself running.
    await runner.call("shell.exec", {
      shellId,
      command: `set -m; ${working(session)} & wait`,
      background: true,
    });
    const { ptyId } = await runner.call("pty.open", { cols: 80, rows: 24 });
    await runner.call("pty.write", { ptyId, data: `${working(job)} &\n` });
    await runner.call("pty.write", { ptyId, data: `setsid sh -c '${working(detached)}' &\n` });
    const states = () => Promise.all(files.map((name) => isWorking(join(fixture.root, name))));
    // All four must be seen writing first, or a loop that never started would pass for one that
    // was stopped.
    await until(async () => (await states()).every(Boolean));

    if (end === "shutdown") await runner.shutdown();
    else runner.kill();
    await runner.exited;
    await until(async () => !(await states()).some(Boolean));
  });
});
