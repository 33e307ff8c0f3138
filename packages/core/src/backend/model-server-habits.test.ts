/*
 * Runs one scripted conversation against a trial model server, once for each habit in `HABITS`.
 * The server's rules script the replies, the backend is set up through settings, and the messages
 * go in one by one: a plan with tool calls, one that is stopped midway, and a last one after the
 * stop. In the end the outline of the stored messages must be the same for each habit, apart from
 * the number of tool calls.
 */
import type { Part } from "@velmora/protocol/messages";
import { HABITS, type HabitName } from "@velmora/testkit/model-server/habits";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, test, vi } from "vitest";
import { outline } from "../agent/turn/scripted-turn.ts";
import { trialServer } from "../providers/trial-server.ts";
import { trialBackend } from "./handlers/trial-backend.ts";

vi.setConfig({ testTimeout: 60_000 });

const names = Object.keys(HABITS) as HabitName[];

/**
 * One call that replaces the task list with a single task: "Pack" as pending gives the result "1
 * of 1 open", "Go" as completed gives "everything is done".
 */
const step = (content: string, status: string) => ({
  call: "TodoWrite",
  args: { todos: [{ content, status }] },
});

/**
 * Drops context parts and thinking without text, so the outlines compare only what the
 * conversation shows.
 */
const isShown = (part: Part) =>
  part.type !== "context" && (part.type !== "thinking" || part.text !== "");

/** Each has its own way of ending a conversation, and all of them forgive nothing afterwards. */
test.each(names)("a server with the habit %j holds a conversation", async (habit) => {
  const server = await trialServer({
    habits: [habit],
    models: [
      {
        id: "m",
        context: 8_000,
        entry: {
          supported_parameters: ["tools", "reasoning_effort"],
          architecture: { input_modalities: ["text", "image"] },
        },
      },
    ],
    rules: [
      ...quietSideRequests,
      {
        match: { kind: "chat", last: "Plan it" },
        reply: [{ thinking: "Two steps" }, step("Pack", "pending"), step("Go", "completed")],
      },
      { match: { last: "Task list updated" }, reply: [{ thinking: "Good" }, { text: "Planned." }] },
      { match: { last: "Thanks" }, reply: [{ thinking: "Polite" }, { text: "Welcome." }] },
      { match: { last: "Wait" }, reply: [{ fault: "silence" }] },
    ],
  });
  const { services, person, errors } = await trialBackend();
  const type = "openai-compatible";
  const provider = { id: "p", type, name: "Ours", baseUrl: server.url(type) };
  await services.settings.set("global", ["providers"], [provider]);
  await services.settings.set("global", ["models", "overrides", "p/m"], { temperature: 0.5 });
  // The settings must be written before this, because the sync builds the providers from them.
  await services.providers.syncWithSettings();
  const ada = await person("ada");
  const { id } = await ada.call("sessions.create", { mode: "work", model: "p/m" });
  const say = (text: string, ...more: Part[]) =>
    services.chat.send(id, [{ type: "text", text }, ...more]);
  const idle = async () => {
    // Asks again after each settling, since another run may have begun meanwhile.
    while (services.chat.isRunning(id)) await services.chat.settle(id);
  };

  // The content is plain text under an image type; the test needs only an image part in the
  // message.
  const { sha256: blob } = await services.blobs.putText("no picture", "image/png");
  await say("Plan it", { type: "image", mime: "image/png", blob });
  await idle();
  await say("Wait");
  // Stopping before the request has reached the server would not test a stop during its silence.
  await vi.waitFor(() => expect(server.asked.at(-1)?.text).toContain("Wait"), 30_000);
  await ada.call("chat.stop", { sessionId: id });
  await idle();
  // The message ends in half a surrogate pair, so the expected outline checks only its beginning.
  await say("Thanks \ud83d");
  await idle();

  const { messages } = await ada.call("sessions.subscribe", { id });
  const told = messages.map(({ parts, ...message }) =>
    outline({ ...message, parts: parts.filter(isShown) }),
  );
  // With "no-tools" just the first of the two scripted calls is expected, so only the result for
  // "Pack" follows.
  const calls = habit === "no-tools" ? "call:TodoWrite" : "call:TodoWrite call:TodoWrite";
  const open = "result:Task list updated: 1 of 1 open. Keep it current as you work.";
  const done = "result:Task list updated: everything is done.";
  expect(told).toEqual([
    "user text:Plan it image",
    `assistant thinking:Two steps ${calls} (tool_use)`,
    habit === "no-tools" ? `tool ${open}` : `tool ${open} ${done}`,
    "assistant thinking:Good text:Planned. (end)",
    "user text:Wait",
    "assistant (aborted)",
    expect.stringContaining("user text:Thanks"),
    "assistant thinking:Polite text:Welcome. (end)",
  ]);
  // On a server that takes one request at a time, the answer doesn't wait for the title.
  const first = server.log.find(({ path }) => path.endsWith("/chat/completions"));
  expect(first?.text).not.toContain("First message");
  // What a server refused once it isn't asked again.
  const refusals = server.log.flatMap(({ refusal }) => refusal ?? []);
  expect(refusals.length).toBeLessThanOrEqual(1);
  expect(errors).toEqual([]);
  server.assertClean();
});
