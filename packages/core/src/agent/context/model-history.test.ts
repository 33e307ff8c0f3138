import { expect, test } from "vitest";
import { newMessage } from "../../sessions/new-message.ts";
import { SessionRepo } from "../../sessions/session-repo.ts";
import { openDatabase } from "../../store/open-database.ts";
import { ModelHistory } from "./model-history.ts";
import { scriptedRequests } from "./scripted-requests.ts";

test("a side chat's newest question comes with the main conversation as it streams", async () => {
  const { request } = await scriptedRequests();
  const repo = new SessionRepo(openDatabase(":memory:"));
  const { id: main } = await repo.create({ mode: "code", title: "Garden" });
  const { id: side } = await repo.create({ mode: "code", parentSessionId: main });
  const say = (id: string, role: "user" | "assistant", text: string) =>
    repo.appendMessage(newMessage(id, { role, parts: [{ type: "text", text }] }));
  await say(main, "user", "Plant beans");
  const { id: messageId } = await say(main, "assistant", "Di");
  for (const text of ["Hi", "What is it doing?"]) await say(side, "user", text);

  const { forModel } = new ModelHistory({
    repo,
    promptOverrides: () => new Map(),
    textOf: async () => "",
    senders: () => undefined,
    isRunning: () => true,
    liveParts: () => ({ messageId, parts: [{ type: "text", text: "Digging" }] }),
  });
  const ask = (mainSessionId: string) => forModel({ ...request, sessionId: side, mainSessionId });
  const [first, newest] = await ask(main);
  expect(first?.parts).toHaveLength(1);
  expect(JSON.stringify(newest)).toMatch(
    /"Garden.*still working.*User: Plant beans.*Assistant: Digging.*What is it doing/,
  );
  await expect(ask("gone")).rejects.toThrow("Session not found");
});
