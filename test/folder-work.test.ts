/*
 * Runs the backend as a process of its own, with a freshly built runner and a scripted model, and
 * lets an agent edit a file in a git project. The model reads the file and then asks to change it,
 * which halts the run until the person answers. The changed lines are compared while the question
 * is open and again after the edit, when they are found by the call instead of the question.
 * Between the two, the file on disk shows that the allowed edit was made.
 */
import { execFileSync } from "node:child_process";
import { mkdir, readFile, realpath, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { PermissionRequest } from "@velmora/protocol/interactions";
import { BackendHost } from "@velmora/testkit/backend-host";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, onTestFinished, test } from "vitest";
import { buildRunner } from "../packages/runner/scripts/build.ts";
import { followSession } from "./follow-session.ts";

const program = new URL("../src/backend/main.ts", import.meta.url);

// The whole backend starts, and a runner, where all other tests run as well.
test("a person sees what an agent would change before it does", { timeout: 60_000 }, async () => {
  const folder = await realpath(trialFolder());
  const project = join(folder, "greeter");
  await mkdir(project);
  await writeFile(join(project, "hello.txt"), "Hello\nWorld\n");
  execFileSync("git", ["init", "-q", project]);
  const runnerDir = join(folder, "runners");
  await buildRunner(runnerDir);

  const edit = { file_path: "hello.txt", old_string: "World", new_string: "Ada" };
  // The rules go by the last message. "Greet me" leads to Read, the file's text that comes back
  // holds "World" and leads to Edit, and what matches neither gets "Done."
  const models = await startModelServer({
    rules: [
      ...quietSideRequests,
      { match: { last: "Greet me" }, reply: [{ call: "Read", args: { file_path: "hello.txt" } }] },
      { match: { last: "World" }, reply: [{ call: "Edit", args: edit }] },
      { reply: [{ text: "Done." }] },
    ],
  });
  onTestFinished(() => models.close());
  const env = { VELMORA_RUNNER_DIR: runnerDir };
  const host = await BackendHost.start({ program, folder, env });
  // Covers a test that fails early; a run that gets to the end has already shut the host down in
  // its last step.
  onTestFinished(() => host.kill());
  const window = host.connect();
  await window.call("auth.setupLocal", { name: "Ada", clientKind: "desktop" });
  await window.call("providers.save", {
    id: "local",
    type: "openai-compatible",
    name: "Our server",
    baseUrl: models.url("openai-compatible"),
  });

  const { id: workspaceId } = await window.call("workspaces.addLocal", { path: project });
  const model = "local/scripted";
  const { id } = await window.call("sessions.create", { mode: "code", workspaceId, model });
  // In this mode the edit has to ask first. Without a question the run would go on to its end, and
  // there would be nothing to preview.
  await window.call("sessions.update", { id, permissionMode: "default" });
  const { asking, idle } = await followSession(window, id);
  await window.call("chat.send", { sessionId: id, parts: [{ type: "text", text: "Greet me" }] });
  await asking();
  // The snapshot inside followSession is from before the message was sent, so a second one is
  // fetched to learn what is pending now.
  const { pending } = await window.call("sessions.subscribe", { id });
  if (pending?.kind !== "permission") throw new Error("The agent may change files unasked.");
  const question = { sessionId: id, interactionId: pending.id };
  // A removed line has its number in the old file and an added line its number in the new one, so
  // both are 2 here. A line that stays carries both numbers.
  const rows = [
    { kind: "context", text: "Hello", line: 1, oldLine: 1 },
    { kind: "remove", text: "World", line: 2 },
    { kind: "add", text: "Ada", line: 2 },
  ];
  expect(await window.call("chat.changePreview", question)).toEqual({ state: "ready", rows });

  await window.call("chat.respond", { ...question, answer: { behavior: "allow" } });
  await idle();
  expect(await readFile(join(project, "hello.txt"), "utf8")).toBe("Hello\nAda\n");
  // An answered question has no preview any more. From here on the same rows are reached by the id
  // of the tool call, which the question's payload carries.
  await expect(window.call("chat.changePreview", question)).rejects.toMatchObject({
    data: { code: "not_waiting" },
  });
  const { callId } = PermissionRequest.parse(pending.payload);
  const done = { sessionId: id, callId };
  expect(await window.call("chat.editPreview", done)).toEqual({ state: "ready", rows });
  await expect(
    window.call("chat.editPreview", { ...done, callId: "another" }),
  ).rejects.toMatchObject({ data: { code: "not_found" } });
  expect(await host.shutDown()).toBe(0);
});
