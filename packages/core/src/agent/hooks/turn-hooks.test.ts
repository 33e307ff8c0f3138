/*
 * Runs whole turns against real shell commands to check what hooks do to the conversation. One
 * test follows context and a block at the start of a turn, the other the loop that a Stop hook
 * causes. In both, exit code 2 with a text on stderr is how a command blocks.
 */
import { expect, test } from "vitest";
import { trialAccess } from "../permissions/trial-access.ts";

const hook = (command: string) => [{ hooks: [{ type: "command", command }] }];

test("what hooks print before a turn goes with the message, and a block ends the turn", async () => {
  const { run, repo, id, requests } = await trialAccess({
    hooks: {
      SessionStart: hook("echo Welcome."),
      UserPromptSubmit: hook(
        `grep -q '"prompt":"Go on"' && test ! -e locked && echo Be kind. || { echo Not now. >&2; exit 2; }`,
      ),
    },
  });
  await run([]);
  // The tool call creates the file during the second turn, after its prompt hook has passed, so
  // only the third prompt is blocked.
  await run([["Bash", { command: "touch locked" }]], [{ behavior: "allow" }]);
  const asked = requests.length;
  await run([]);
  // The blocked turn never reached the model.
  expect(requests).toHaveLength(asked);

  const { messages } = await repo.branch(id);
  const written = messages.filter(({ role }) => role === "user");
  // SessionStart speaks only in the first turn, and the blocked message keeps its text as the last
  // part.
  expect(written.map(({ parts }) => parts.at(-1))).toEqual([
    { type: "context", text: "Welcome.\nBe kind." },
    { type: "context", text: "Be kind." },
    { type: "text", text: "Go on" },
  ]);
  expect(messages.at(-1)?.error).toEqual({
    code: "hook_blocked",
    message: "A UserPromptSubmit hook blocked this message: Not now.",
    retryable: false,
  });
});

test("a Stop hook sends the model back to work three times at most", async () => {
  const { run, lines, id } = await trialAccess({
    hooks: { Stop: hook("grep -o 'active\":[a-z]*' >&2; exit 2") },
  });
  await run([]);
  const feedback = (active: boolean) => `user context:Stop hook feedback: active":${active}`;
  const done = "assistant text:Done (end)";
  // The first stop reports false, the later ones true. After three rounds of feedback the fourth
  // answer stands.
  expect((await lines(id)).slice(1)).toEqual([
    ...[done, feedback(false), done, feedback(true), done, feedback(true), done],
  ]);
});
