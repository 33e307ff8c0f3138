/*
 * Checks how a chat comes by a folder of its own: simultaneous requests share one creation, a
 * failed creation can be tried again, and a chat without an account gets none. `start` puts a fake
 * workspace service in place that records each sandbox in `made` and refuses while `full.isSo` is
 * true, so the tests steer creation and count it through these two objects.
 */
import { expect, test } from "vitest";
import { WorkspaceError } from "../../workspaces/workspace-error.ts";
import { ChatSandboxes } from "./chat-sandboxes.ts";
import { scriptedFolder } from "./scripted-folder.ts";
import { trialSessions } from "./trial-sessions.ts";

async function start() {
  const trial = await trialSessions();
  const { services } = trial;
  const { folder } = await scriptedFolder();
  const made: string[] = [];
  const full = { isSo: false };
  const workspaces = {
    ...services.workspaces,
    list: async () => [],
    chatSandboxes: true,
    // Echoes the id it was asked for, so the ids in the results tell which sandbox was opened
    // although one scripted folder stands behind them all.
    open: async (_userId: string, id: string) => ({ ...folder, id }),
    addChatSandbox: async () => {
      await Promise.resolve();
      if (full.isSo) throw new WorkspaceError("The disk is full.");
      // The length is read before the push, so the first sandbox is `sandbox-0`; a refusal above
      // leaves the count as it was.
      made.push(`sandbox-${made.length}`);
      return {
        id: made.at(-1) ?? "",
        kind: "local" as const,
        name: "sandbox",
        root: "/sandbox",
        host: null,
        deviceId: null,
        available: true,
        scratch: true,
        lastUsedAt: 0,
      };
    },
  };
  return { ...trial, made, full, sandboxes: new ChatSandboxes({ ...services, workspaces }) };
}

test("tools that need a folder at once share the one that is made for their chat", async () => {
  const { services, sandboxes, session, made, heard } = await start();
  const chat = await session();
  const folders = await Promise.all([sandboxes.open(chat), sandboxes.open(chat)]);
  expect(folders.map(({ id }) => id)).toEqual(["sandbox-0", "sandbox-0"]);
  // Also a tool that still knows the chat as it was before.
  expect((await sandboxes.open(chat)).id).toBe("sandbox-0");
  // The third `open` passed the same old row but found the folder through the stored one, so
  // nothing was made again.
  expect(made).toHaveLength(1);
  expect(await services.sessions.getRow(chat.id)).toMatchObject({ workspaceId: "sandbox-0" });
  expect(heard()).toEqual(["workspaces.changed", "sessions.changed"]);
  // No list shows a temporary chat.
  await sandboxes.open(await session({ temporary: "private" }));
  expect(heard().slice(2)).toEqual(["workspaces.changed"]);
});

test("a folder that can’t be made fails for all who wait for it, and the next one tries again", async () => {
  const { sandboxes, session, full } = await start();
  const chat = await session();
  full.isSo = true;
  const both = await Promise.allSettled([sandboxes.open(chat), sandboxes.open(chat)]);
  expect(both.map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  // Both waiters have settled by now and the rejected promise is no longer kept, so the next
  // `open` starts afresh.
  full.isSo = false;
  expect((await sandboxes.open(chat)).id).toBe("sandbox-0");
});

test("only chats with an account can have one", async () => {
  const { sandboxes, session } = await start();
  expect(sandboxes.available(await session())).toBe(true);
  expect(sandboxes.available(await session({ userId: null }))).toBe(false);
});
