/*
 * Runs the shell tools on real commands in a trial workspace and checks the text, the error flag
 * and the callbacks that come of them. Each test opens its own workspace through one helper, whose
 * `bash` is a shorthand for a call of the Bash tool. Within a test the calls build on each other:
 * a `cd` is still in force at the next command, and output that was read once doesn't come again.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import type { ToolCallContext } from "../agent-tool.ts";
import { trialCall } from "../trial-call.ts";
import { type BackgroundCommands, createBashTools } from "./shell-tools.ts";

/**
 * The tools share one workspace, so an ID that Bash hands out is known to BashOutput and KillShell
 * as well.
 */
async function openShells(background?: BackgroundCommands) {
  const workspace = await trialWorkspace({ "sub/file": "" });
  const tools = createBashTools(workspace, background);
  const run = (name: string, input: object, context?: Partial<ToolCallContext>) =>
    trialCall(tools, name, input, context);
  return {
    root: workspace.root,
    run,
    bash: (command: string, options = {}, context: Partial<ToolCallContext> = {}) =>
      run("Bash", { command, ...options }, context),
  };
}

test("a command's result tells how it went", async () => {
  const { root, bash } = await openShells();
  expect(await bash("true")).toMatchObject({ text: "(no output)\n\nExit code 0." });
  // What goes to stderr is part of the text, and any exit code but 0 makes the result an error.
  expect(await bash("echo why >&2; exit 3")).toMatchObject({
    isError: true,
    text: "why\n\nExit code 3.",
  });
  // What was printed before the timeout is kept; 500 milliseconds are told as 0.5s.
  expect(await bash("echo begun; sleep 30", { timeout: 500 })).toMatchObject({
    isError: true,
    text: "begun\n\nTimed out after 0.5s; the command was killed.",
  });
  // The first and last 15,000 characters stay, so 40,000 - 2 × 15,000 = 10,000 are cut from the
  // middle.
  expect((await bash("head -c 40000 /dev/zero | tr '\\0' x")).text).toBe(
    `${"x".repeat(15_000)}\n[... 10000 characters cut ...]\n${"x".repeat(15_000)}\n\nExit code 0.`,
  );

  expect((await bash("cd sub")).text).toContain(`Working directory is now ${root}/sub.`);
  expect((await bash("pwd")).text).toBe(`${root}/sub\n\nExit code 0.`);
  // Another session has a shell of its own, which still stands in the root after the `cd` above.
  expect((await bash("pwd", {}, { sessionId: "agent" })).text).toBe(`${root}\n\nExit code 0.`);
});

test("a command's output streams until the person stops it", async () => {
  const { bash } = await openShells();
  const stop = new AbortController();
  // Stopping from within `emit` makes sure that the command has printed its first line and is
  // still asleep when the signal comes.
  const emit = vi.fn(() => stop.abort());
  expect(await bash("echo one; sleep 30", {}, { signal: stop.signal, emit })).toMatchObject({
    isError: true,
    text: "The command was stopped before it finished.",
  });
  expect(emit.mock.calls).toEqual([
    [{ type: "tool_output", messageId: "message", callId: "call", text: "one\n" }],
  ]);
});

test("a background command is read piece by piece, and killed", async () => {
  const started = vi.fn();
  const killed = vi.fn();
  const { run, bash } = await openShells({ started, killed });
  // /dev/zero holds no line end, so `read` waits on and the command runs until it is killed.
  const command = "echo first; echo second; read line < /dev/zero";
  const { text } = await bash(command, { run_in_background: true, description: "Wait" });
  const id = /ID (\S+)\./.exec(text)?.[1] ?? "";
  expect(started.mock.calls[0]?.[1]).toEqual({ execId: id, command, description: "Wait" });
  // Registered before the checks that can fail, so that the endless command doesn't outlive a
  // failed test.
  onTestFinished(async () => void (await run("KillShell", { shell_id: id })));

  const output = (options = {}) => run("BashOutput", { bash_id: id, ...options });
  expect(await output({ filter: "(" })).toMatchObject({
    isError: true,
    text: expect.stringMatching(/^Invalid filter: /),
  });
  // The command prints in its own time, so the output is polled until the second line is there.
  await vi.waitFor(
    async () => expect((await output({ filter: "^sec" })).text).toBe("second\n\nStill running."),
    10_000,
  );
  // "first" didn't pass the filter above, yet it doesn't turn up here: a read uses up the lines
  // that its filter hides, too.
  expect((await output()).text).toBe("(no new output)\n\nStill running.");

  expect((await run("KillShell", { shell_id: id })).text).toBe(`Killed ${id}.`);
  expect(killed.mock.calls[0]?.[1]).toBe(id);
  // The process may take a moment to end after the kill, so the call is repeated until it finds it
  // gone.
  await vi.waitFor(async () =>
    expect((await run("KillShell", { shell_id: id })).text).toBe(`${id} had already exited.`),
  );
  const unknown = expect.stringMatching(/^old isn't running: /);
  expect(await run("BashOutput", { bash_id: "old" })).toMatchObject({
    isError: true,
    text: unknown,
  });
  expect(await run("KillShell", { shell_id: "old" })).toMatchObject({ text: unknown });
});
