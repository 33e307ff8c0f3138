/*
 * Runs the same checks of programs, shells and terminals once for each way to reach a runner. The
 * tests of one way share a runner and its folder, and those under "a shell" also share one shell,
 * so a folder that one command leaves is where the next one starts. Long-running commands are made
 * by working and looked for by isWorking through a file of their own name, which keeps one test's
 * processes apart from another's. Results come as answers to calls, while live output and terminal
 * exits come as events on the client.
 */
import { join } from "node:path";
import { RunnerErrorCode, type RunnerEvents } from "@velmora/protocol/runner";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { isWorking, RunnerFixture, reaches, until, working } from "./start-runner.ts";

describe.each(reaches)("commands over %s", (reach) => {
  let runner: RunnerFixture;
  let shellId: string;
  beforeAll(async () => {
    runner = await RunnerFixture.start(reach);
    // Writing this file also makes the folder sub, which later tests use as their working folder.
    await runner.write({ "sub/file": "" });
  });
  afterAll(() => runner.stop());
  const path = (name: string) => join(runner.root, name);
  const sh = (script: string): [string, ...string[]] => ["sh", "-c", script];

  describe("proc.exec", () => {
    test("runs a program with its input, environment and folder", async () => {
      const answer = await runner.call("proc.exec", {
        argv: sh('cat; pwd; echo "$GREETING" >&2; exit 3'),
        cwd: "sub",
        env: { GREETING: "grüße" },
        stdin: "in\n",
      });
      // A program that fails still gives an answer: exit code 3 is data and doesn't reject the
      // call. The greeting has letters outside ASCII to show that the environment and the output
      // keep them.
      expect(answer).toEqual({
        exitCode: 3,
        stdout: `in\n${path("sub")}\n`,
        stderr: "grüße\n",
        timedOut: false,
      });
    });

    test("tells a missing program from a missing folder", async () => {
      const missing = runner.call("proc.exec", { argv: ["no-such-program"] });
      await expect(missing).rejects.toThrow("executable file not found");
      const nowhere = runner.call("proc.exec", { argv: ["true"], cwd: "nowhere" });
      // The message has to start with ENOENT and must not speak of an executable, or a wrong
      // folder would look like a wrong program.
      await expect(nowhere).rejects.toThrow(/^ENOENT(?!.*executable)/);
    });

    test("answers at the program's end, whoever still holds its output", async () => {
      // The sleep inherits the output and keeps it open for 30 seconds, so waiting for the output
      // to close would take that long. Of the 9,000,000 letters, 8,388,608 are kept, and the
      // surplus doesn't make the program fail.
      const argv = sh("sleep 30 & head -c 9000000 /dev/zero | tr '\\0' a");
      const { stdout, exitCode } = await runner.call("proc.exec", { argv });
      expect([stdout.length, exitCode]).toEqual([8 * 1024 * 1024, 0]);
    });

    test("kills everything that a program started when its time is up or it is cancelled", async () => {
      const argv = (file: string) => sh(`${working(file)} & wait`);
      const late = await runner.call("proc.exec", { argv: argv("late"), timeoutMs: 300 });
      // 137 is 128 plus 9, the number of SIGKILL.
      expect(late).toMatchObject({ timedOut: true, exitCode: 137 });
      // Checked once and without waiting, so the processes must be gone by the time the answer
      // comes.
      expect(await isWorking(path("late"))).toBe(false);

      const stop = new AbortController();
      const call = runner.call("proc.exec", { argv: argv("stopped") }, stop.signal);
      // The expectation is attached before the abort, so the rejection finds a handler as soon as
      // it happens.
      const outcome = expect(call).rejects.toMatchObject({ code: RunnerErrorCode.Cancelled });
      // Cancelling earlier could hit the call before its processes exist, and then nothing would
      // be shown about killing them.
      await until(() => isWorking(path("stopped")));
      stop.abort();
      await outcome;
      // A cancelled call may be rejected before its processes have ended, so this check waits for
      // them, unlike the one after a timeout.
      await until(async () => !(await isWorking(path("stopped"))));
    });
  });

  describe("a shell", () => {
    beforeAll(async () => {
      ({ shellId } = await runner.call("shell.open", { cwd: "." }));
    });
    const run = async (command: string, options: { timeoutMs?: number; execId?: string } = {}) => {
      const answer = await runner.call("shell.exec", { shellId, command, ...options });
      // A command in the background is answered with an id instead of output. Ruling that out here
      // also narrows the type for the callers.
      if (!("output" in answer)) throw new Error("The command ran in the background");
      return answer;
    };

    test("keeps its folder from command to command, and nothing else", async () => {
      const ok = { truncated: false, timedOut: false, stillRunning: false };
      // The exit ends the command but not the shell as the runner knows it: the folder is
      // remembered all the same, and both output streams arrive as one, in order.
      expect(await run("cd sub; X=1; echo a; echo b > /dev/stderr; echo c; exit 4")).toEqual({
        ...ok,
        output: "a\nb\nc\n",
        exitCode: 4,
        cwd: path("sub"),
      });
      // X was set by the command before and is empty now, so only the folder is printed.
      // Descriptor 3 belongs to the command here: its file gets the one printed line and nothing
      // else.
      expect(
        await run('exec 3> own; echo "$X$PWD" | tee /dev/fd/3; mkdir gone; cd gone'),
      ).toMatchObject({
        output: `${path("sub")}\n`,
        cwd: path("sub/gone"),
      });
      expect((await runner.call("fs.read", { path: "sub/own" })).totalLines).toBe(1);
      // The command removes the folder it stands in, so there is none to keep and the shell falls
      // back to the root.
      expect(await run("rmdir ../gone")).toMatchObject({ exitCode: 0, cwd: runner.root });
      expect(await run("echo 'open")).toMatchObject({ exitCode: 2, cwd: runner.root });
    });

    test("streams a command's output before the answer", async () => {
      const chunks: string[] = [];
      // The caller chose the id "mine", which lets it pick out its own output from the first chunk
      // on.
      const stop = runner.client.on("shell.output", ({ execId, chunk }) => {
        if (execId === "mine") chunks.push(chunk);
      });
      const { output } = await run("for i in $(seq 2000); do echo $i; done", { execId: "mine" });
      stop();
      expect(chunks.join("")).toBe(output);
      // 9 numbers of one digit, 90 of two, 900 of three and 1001 of four, each with a line break:
      // 18 + 270 + 3600 + 5005 = 8893.
      expect(output.length).toBe(8_893);
      // 2000 separate writes have to be gathered into few events.
      expect(chunks.length).toBeLessThan(50);
    });

    test("drops the middle of a long output", async () => {
      const answer = await run("echo first; head -c 3000000 /dev/zero | tr '\\0' a; echo last");
      expect(answer.truncated).toBe(true);
      // The two words take 11 characters, so 999,989 of the 3,000,000 letters are left between
      // them. Both ends survive, and no note marks the gap.
      expect(answer.output).toMatch(/^first\na{999000,}last\n$/);
      expect(answer.output.length).toBe(1_000_000);
    });

    test("answers when the shell has ended, and leaves its servers running", async () => {
      expect(await run(`${working("server")} & echo started`)).toMatchObject({
        output: "started\n",
      });
      expect(await isWorking(path("server"))).toBe(true);
    });

    test("kills a command with all its groups when its time is up", async () => {
      // With job control on, a background job gets a process group of its own, so killing only the
      // shell's group would miss it.
      const command = `set -m; ${working("group")} & wait`;
      const answer = await run(command, { timeoutMs: 400 });
      expect(answer).toMatchObject({ timedOut: true, stillRunning: false, cwd: runner.root });
      expect(await isWorking(path("group"))).toBe(false);
    });

    test("runs commands in the background, which are read and killed by their ids", async () => {
      const command = `echo äb; ${working("background")}`;
      const answer = await runner.call("shell.exec", { shellId, command, background: true });
      const execId = "execId" in answer ? answer.execId : "";
      expect(execId).toMatch(/^[^\s.]+$/);
      const read = (sinceOffset: number) => runner.call("shell.read", { execId, sinceOffset });
      await until(async () => (await read(0)).offset > 0);
      // Offsets count characters and not bytes: "äb" with its line break is 3 characters but 4
      // bytes, and reading from 1 starts at the b.
      const rest = { offset: 3, truncated: false, running: true, exitCode: null };
      expect(await read(1)).toEqual({ output: "b\n", ...rest });
      expect(await read(3)).toEqual({ output: "", ...rest });

      expect(await runner.call("shell.kill", { execId })).toEqual({ killed: true });
      await until(async () => !(await read(0)).running);
      // Killing a command that has ended is no error; it only says that nothing was killed. Its
      // output can still be read.
      expect(await runner.call("shell.kill", { execId })).toEqual({ killed: false });
      expect(await isWorking(path("background"))).toBe(false);
      expect(await read(0)).toMatchObject({ output: "äb\n", exitCode: 137 });
    });

    test("is unknown to another runner", async () => {
      // An id that the runner doesn't know is answered as a restarted shell, whether it names a
      // shell, a command or a terminal.
      const unknown = { code: RunnerErrorCode.ShellRestarted };
      const calls = [
        () => runner.call("shell.exec", { shellId: "old", command: "true" }),
        () => runner.call("shell.read", { execId: "old" }),
        () => runner.call("shell.kill", { execId: "old" }),
        () => runner.call("pty.write", { ptyId: "old", data: "" }),
      ];
      for (const call of calls) await expect(call()).rejects.toMatchObject(unknown);
    });
  });

  describe("a terminal", () => {
    async function open(cwd: string) {
      let text = "";
      const exits: RunnerEvents["pty.exit"][] = [];
      const { ptyId } = await runner.call("pty.open", { cwd, cols: 91, rows: 33 });
      runner.client.on("pty.data", (event) => {
        // Text that arrives after an exit is left out, so finding the last line of output later
        // proves that the exit was reported after it.
        if (event.ptyId === ptyId && exits.length === 0) text += Buffer.from(event.b64, "base64");
      });
      runner.client.on("pty.exit", (event) => exits.push(event));
      const type = (data: string) => runner.call("pty.write", { ptyId, data: `${data}\n` });
      const shows = (expected: string) => until(() => text.includes(expected));
      return { ptyId, type, shows, exits };
    }

    test("is a real one, with a size and an exit code", async () => {
      const { ptyId, type, shows, exits } = await open("sub");
      await type('test -t 0 && echo "in $(basename "$PWD"), $(stty size)"');
      // The terminal also echoes what is typed, but there the size still stands as a command, so
      // this text can only be output. stty names the rows first.
      await shows("in sub, 33 91");
      await runner.call("pty.resize", { ptyId, cols: 50, rows: 20 });
      await type("stty size; seq 20000; exit 7");
      await shows("20 50");
      await until(() => exits.length > 0);
      expect(exits).toEqual([{ ptyId, code: 7 }]);
      // The line breaks around the number tell the output from the echoed command, which holds
      // 20000 as well.
      await shows("\r\n20000\r\n");
    });

    test("takes its jobs with it, and opens only inside", async () => {
      const { ptyId, type } = await open(".");
      // nohup makes the job ignore the hangup that a closing terminal sends, so closing has to do
      // more than hang up.
      await type(`nohup sh -c '${working("job")}' &`);
      await until(() => isWorking(path("job")));
      await runner.call("pty.close", { ptyId });
      expect(await isWorking(path("job"))).toBe(false);
      const outside = runner.call("pty.open", { cwd: "..", cols: 80, rows: 24 });
      await expect(outside).rejects.toMatchObject({ code: RunnerErrorCode.PathOutsideWorkspace });
    });
  });
});
