import { expect, test } from "vitest";
import { textOutput } from "../../tools/agent-tool.ts";
import { type Answer, endless, words } from "../scripted-chat.ts";
import { trialChat } from "../trial-chat.ts";
import { callsTool, echoTool, says } from "../turn/scripted-turn.ts";

test("what people write meanwhile is seen at the next step, and a command opens a turn", async () => {
  const replies = [callsTool("Echo"), says("Done"), says("Reviewed")];
  const { chat, say, sessionId, idle, lines, told } = await trialChat(() => replies.shift() ?? [], {
    agentTools: [
      {
        ...echoTool,
        run: async () => {
          for (const text of ["Faster", "/review", "Thanks"]) {
            await chat.queue(sessionId, words(text));
          }
          return textOutput("Ran");
        },
      },
    ],
  });
  await say("Run it");
  await idle();
  const notes = /^user text:(\S+)( context:The person sent this message while)?/;
  expect((await lines()).slice(1).map((line) => notes.exec(line)?.[0] ?? line)).toEqual([
    "assistant call:Echo (tool_use)",
    "tool result:Ran",
    "user text:Faster context:The person sent this message while",
    "assistant text:Done (end)",
    "user text:/review",
    "user text:Thanks",
    "assistant text:Reviewed (end)",
  ]);
  expect(told("outbox").map(({ items }) => items.length)).toEqual([1, 2, 3, 2, 0]);
});

test("messages sent now all get there, also when the second comes before the run has ended", async () => {
  const replies: Answer[] = [endless, () => says("Both read")];
  const { chat, say, sessionId, heard, idle, lines } = await trialChat((request) =>
    (replies.shift() ?? (() => []))(request),
  );
  await say("Write a poem");
  await heard("part");
  const first = await chat.queue(sessionId, words("No, a song"));
  const second = await chat.queue(sessionId, words("In French"));
  await Promise.all([first, second].map(({ id }) => chat.sendNow(sessionId, id)));
  await idle();
  expect((await lines()).slice(1)).toEqual([
    "assistant text:Well (aborted)",
    expect.stringMatching(/^user .*text:No, a song context:The person interrupted/),
    expect.stringMatching(/^user .*text:In French context:The person interrupted/),
    "assistant text:Both read (end)",
  ]);
});

test("messages whose turn is refused go back to the front and wait for the next one", async () => {
  const written = Promise.withResolvers<void>();
  const { chat, say, sessionId, heard, idle, lines } = await trialChat(async function* () {
    yield { type: "text", delta: "Well" };
    await written.promise;
    yield { type: "finish", reason: "end" };
  });
  await say("Hi");
  await heard("part");
  await chat.queue(sessionId, words("One"));
  await chat.queue(sessionId, words("Two"));
  chat.setUpdating(true);
  written.resolve();
  await idle();
  const { outbox } = await chat.snapshot(sessionId);
  expect(outbox.map(({ parts }) => parts)).toEqual([words("One"), words("Two")]);
  expect(await lines()).toHaveLength(2);
  chat.setUpdating(false);
  await idle();
  expect((await lines()).slice(2)).toEqual([
    "user text:One",
    "user text:Two",
    "assistant text:Well (end)",
  ]);
});

test("a message is taken back by its writer, as long as nobody has it", async () => {
  const { chat, say, sessionId, heard } = await trialChat(endless);
  expect(await chat.queue(sessionId, words("Hi"))).toMatchObject({ queued: false });
  await heard("part");
  await expect(say("Busy")).rejects.toThrow();
  const { id } = await chat.queue(sessionId, words("Wait"));
  expect(await chat.unqueue(sessionId, id)).toEqual(words("Wait"));
  expect(await chat.unqueue(sessionId, id)).toEqual([]);
});
