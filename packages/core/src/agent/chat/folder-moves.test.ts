/*
 * Runs whole trial chats with scripted replies and made-up folders to check the ways a session
 * changes folder. The person's move happens at once or waits for a running reply, and leaves a
 * note among the lines that the model reads. The model's own move is answered with a text instead.
 * A folder's id doubles as the end of its root, so "two" shows up as /home/two in what the tests
 * expect.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { expect, test } from "vitest";
import { textOutput } from "../../tools/agent-tool.ts";
import type { FoldersPort } from "../ports.ts";
import { endless } from "../scripted-chat.ts";
import { scriptedServices } from "../scripted-services.ts";
import { trialChat } from "../trial-chat.ts";
import { callsTool, echoTool, says } from "../turn/scripted-turn.ts";

const folder = (id: string) => ({ id, root: `/home/${id}` }) as WorkspaceSummary;
const git = { branch: "main", defaultBranch: "main", changed: 2, subjects: [] };
const runner = { call: async () => ({}) };

const folders: FoldersPort = {
  ...scriptedServices.folders,
  open: async ({ workspaceId }) => (workspaceId ? { ...folder(workspaceId), runner } : null),
  // Throwing for "secret" stands for a folder that can't be a target; other ids are accepted.
  moveTarget: async ({ workspaceId }, target) => {
    if (target === "secret") throw new Error("You can’t open that folder.");
    return { from: folder(workspaceId ?? ""), to: folder(target) };
  },
  openFrom: async (_session, path) => ({ ...folder(path), runner }),
  git: async () => git,
  // The quote in the path, the tag and the outer spaces are there to show up escaped and trimmed
  // in the answer to the model.
  context: async ({ workspaceId }) => ({
    workspace: {
      kind: "local folder",
      scratch: false,
      root: `/home/${workspaceId}`,
      additionalDirectories: [],
      git: true,
      platform: "linux",
      shell: "bash",
    },
    instructions: [{ path: 'A"B.md', kind: "project", content: " Use <env> tabs. " }],
  }),
};

async function startIn(workspaceId: string) {
  // The first request gets the reply that doesn't end by itself, the second gets "Moved", and
  // later ones get nothing.
  const replies = [endless, () => says("Moved")];
  const started = await trialChat((request) => (replies.shift() ?? (() => []))(request), {
    folders,
  });
  // Set in the store directly, so the starting folder leaves no note and the first note comes from
  // the test's own move.
  await started.repo.update(started.sessionId, { workspaceId });
  const place = async () => (await started.repo.getRow(started.sessionId))?.workspaceId;
  return { ...started, place };
}

test("a session moves at once, or when its reply has ended", async () => {
  const { chat, sessionId, say, heard, idle, place, lines } = await startIn("one");
  await expect(chat.moveTo(sessionId, "secret")).rejects.toThrow("You can’t open that folder.");
  expect(await chat.moveTo(sessionId, "two")).toEqual({ pending: false });
  expect(await place()).toBe("two");
  expect(await lines()).toEqual([expect.stringMatching(/`\/home\/two`.* branch `main`.*: 2\./s)]);

  await say("Hi");
  await heard("part");
  // The move to "three" waits. Asking for "two", where the session still is, drops it, and "four"
  // then waits in its place.
  expect(await chat.moveTo(sessionId, "three")).toEqual({ pending: true });
  expect(await chat.moveTo(sessionId, "two")).toEqual({ pending: false });
  expect(await chat.moveTo(sessionId, "four")).toEqual({ pending: true });
  expect(await place()).toBe("two");
  await chat.queue(sessionId, [{ type: "text", text: "Look around" }]);
  await chat.sendNow(sessionId, (await chat.snapshot(sessionId)).outbox[0]?.id ?? "");
  await heard("done", 2);
  await idle();
  expect(await place()).toBe("four");
  // The waiting move is carried out before the queued message goes in, so the model reads about
  // the new folder first.
  expect((await lines()).slice(-3)).toEqual([
    expect.stringContaining("/home/four"),
    expect.stringContaining("Look around"),
    "assistant text:Moved (end)",
  ]);
});

test("the note about a move that takes long finds its place in the turn that began meanwhile", async () => {
  // These two promises hold the move halfway: asked resolves once the move wants the git facts,
  // and known keeps them back until the tool runs.
  const asked = Promise.withResolvers<void>();
  const known = Promise.withResolvers<typeof git>();
  const slowGit = () => {
    asked.resolve();
    return known.promise;
  };
  const replies = [callsTool("Echo"), says("Moved")];
  const { chat, repo, sessionId, say, idle, lines } = await trialChat(() => replies.shift() ?? [], {
    folders: { ...folders, git: slowGit },
    agentTools: [
      {
        ...echoTool,
        // Releases the git facts and then waits for the whole move, so the note is told while this
        // call is still running. The constant moved is declared further down, but it is set before
        // the message that leads to this call is sent.
        run: async () => {
          known.resolve(git);
          await moved;
          return textOutput("Ran");
        },
      },
    ],
  });
  await repo.update(sessionId, { workspaceId: "one" });
  const moved = chat.moveTo(sessionId, "two");
  await asked.promise;
  await say("Run it");
  await idle();
  // The first line is skipped. The note must come after the tool's result, never between a call
  // and its result.
  expect((await lines()).slice(1)).toEqual([
    "assistant call:Echo (tool_use)",
    "tool result:Ran",
    expect.stringContaining("/home/two"),
    "assistant text:Moved (end)",
  ]);
});

test("the model that moves a session is told what it finds there", async () => {
  const { chat, sessionId, place } = await startIn("one");
  expect(await chat.moveSession(sessionId, "one")).toBe(
    "The session is already working in /home/one.",
  );
  // The path's quote becomes an entity, the opening bracket of the tag becomes a look-alike
  // character, and the spaces around the content are gone.
  expect((await chat.moveSession(sessionId, "two")).split("\n")).toEqual([
    "The session now works in /home/two (it was /home/one). Read, Write, Edit, Bash and the search tools use the new folder from here on; the conversation goes on unchanged.",
    "It is a git repository on branch main, 2 changed files.",
    '<instructions source="A&quot;B.md" kind="project">',
    "Use ‹env> tabs.",
    "</instructions>",
  ]);
  expect(await place()).toBe("two");
});
