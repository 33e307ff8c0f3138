/*
 * Checks which commands a moment selects and what comes of running them. The first test runs real
 * shell commands in a trial workspace, while the second puts a failing runner in their place to
 * see its parameters and the effect of a stop. The last two need no runner, since matching only
 * reads the configuration.
 */
import type { RunnerParams } from "@velmora/protocol/runner";
import type { HookCommand, HooksConfig } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { trialWorkspace } from "../workspaces/trial-workspace.ts";
import { type HookEvent, hooksFor } from "./hooks-for.ts";
import { type HookFolder, type HookInput, runHooks } from "./run-hooks.ts";

const hook = (command: string): HookCommand => ({ type: "command", command });
const inputOf = (event: HookEvent, cwd = "/w"): HookInput => ({
  session_id: "s",
  cwd,
  hook_event_name: event,
  permission_mode: "default",
});

test("commands run in the folder, read the moment, and what they say is put together in their order", async () => {
  const folder = await trialWorkspace();
  const run = (event: HookEvent, ...commands: HookCommand[]) =>
    runHooks(folder, commands, inputOf(event, folder.root));
  const json = (answer: object) => hook(`echo '${JSON.stringify(answer)}'`);
  const decides = (permissionDecision: string) =>
    json({ hookSpecificOutput: { permissionDecision } });

  const { root } = folder;
  // The input has no line break at its end, hence the bare echo. The output starts with a brace
  // but isn't JSON as a whole, so it becomes context as plain text.
  expect(await run("SessionStart", hook("cat; echo; pwd; echo $VELMORA_PROJECT_DIR"))).toEqual({
    context: `{"session_id":"s","cwd":"${root}","hook_event_name":"SessionStart","permission_mode":"default"}\n${root}\n${root}`,
    errors: [],
  });
  // The second command sleeps first, yet its reason leads, because answers keep the order of the
  // commands. Exit code 2 blocks, with a reason made from the command if it wrote none, while 3
  // and a timeout are only errors. Of the permissions deny wins, and it adds its own reason to the
  // blocks. Plain text counts for nothing at this event.
  expect(
    await run(
      "PreToolUse",
      { ...hook("sleep 5"), timeout: 0.2 },
      hook("sleep 0.2; echo First. >&2; exit 2"),
      hook("exit 2"),
      hook("echo Oh >&2; exit 3"),
      decides("allow"),
      decides("deny"),
      decides("ask"),
      hook("echo plain text"),
    ),
  ).toEqual({
    block: "First.\nBlocked by hook: exit 2\nDenied by a hook.",
    permission: "deny",
    errors: ["Hook timed out after 0.2s: sleep 5", "Hook failed (exit 3): echo Oh >&2; exit 3\nOh"],
  });
  const long = (letter: string) =>
    json({ hookSpecificOutput: { additionalContext: letter.repeat(6_000) } });
  // The limit holds for the joined text: 6,000 characters, a line break and 3,999 more make
  // 10,000.
  const { context } = await run("PostToolUse", long("a"), long("b"));
  expect(context).toBe(`${"a".repeat(6_000)}\n${"b".repeat(3_999)}`);
});

test("a stopped reply hears nothing of its commands, and Windows runs them in its own shell", async () => {
  const asked: RunnerParams<"proc.exec">[] = [];
  const stop = new AbortController();
  const call = async (_method: string, params: RunnerParams<"proc.exec">) => {
    asked.push(params);
    // The first call fails with the signal still quiet and is reported. The second is stopped
    // before it fails, so its error is dropped.
    if (asked.length > 1) stop.abort();
    throw new Error("The link is gone.");
  };
  const folder = { os: "windows", root: "C:\\w", runner: { call } } as unknown as HookFolder;
  const run = () => runHooks(folder, [hook("lint")], inputOf("Stop"), stop.signal);
  expect(await run()).toEqual({ errors: ["Hook failed (exit -1): lint\nThe link is gone."] });
  expect(await run()).toEqual({ errors: [] });
  const [program, ...args] = asked[0]?.argv ?? [];
  expect([program, ...args]).toEqual([
    ...["powershell", "-NoProfile", "-NonInteractive", "-Command", "lint"],
  ]);
  expect(asked[0]?.timeoutMs).toBe(60_000);
});

test("matchers select tools by their whole name, and what is no command is skipped", () => {
  // A group without hooks of its own gets a command named after its matcher, so the results tell
  // which groups were selected.
  const group = (matcher: string | undefined, ...hooks: object[]) => ({
    ...(matcher !== undefined && { matcher }),
    hooks: hooks.length > 0 ? hooks : [hook(matcher || "any")],
  });
  const groups = [
    ...[group("Edit|Write"), group("Bash("), group("*"), group(""), group(undefined)],
    group("Edit", { type: "prompt" }, { ...hook("no time"), timeout: 0 }, { type: "command" }),
  ];
  const config = { PreToolUse: groups, UserPromptSubmit: [group("Nothing")] } as HooksConfig;
  const chosen = (event: HookEvent, tool?: string) =>
    hooksFor([config], event, tool).map(({ command }) => command);
  expect(chosen("PreToolUse", "Edit")).toEqual(["Edit|Write", "*", "any", "any"]);
  expect(chosen("PreToolUse", "NotebookEdit")).toEqual(["*", "any", "any"]);
  // This is no valid regular expression, so it is compared with the name as it stands.
  expect(chosen("PreToolUse", "Bash(")).toEqual(["Bash(", "*", "any", "any"]);
  // Without a tool name the matcher isn't looked at.
  expect(chosen("UserPromptSubmit")).toEqual(["Nothing"]);
  expect(chosen("Stop")).toEqual([]);
});

test("a matcher that would take years holds up nobody, and its hooks run", () => {
  const hooks = [hook("stop")];
  // The nested repetition can split sixty letters in countless ways before it finds that the
  // hyphen is missing, so the match runs into its time limit.
  const config: HooksConfig = { PreToolUse: [{ matcher: "(\\w+)+-", hooks }] };
  const warnings: string[] = [];
  const name = `mcp__${"a".repeat(60)}`;
  const commands = hooksFor([config], "PreToolUse", name, (message) => warnings.push(message));
  expect(commands).toEqual(hooks);
  expect(warnings).toEqual([`The matcher (\\w+)+- takes too long for ${name}, so its hooks run.`]);
});
