/*
 * Checks delegation through whole conversations, with a scripted function in the model's place.
 * delegating gives the main session its replies one by one and hands the requests of other
 * sessions to subAgent, so a test decides what each side says and when. Several tests hold a
 * sub-agent back with a promise or an endless stream and wait for a number of requests before they
 * act, because that count shows how far both sides have come.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import type { ChatRequest, StreamEvent } from "../../providers/model-adapter.ts";
import { madeMessage } from "../../sessions/made-message.ts";
import { trialCall } from "../../tools/trial-call.ts";
import { madeCatalog } from "../chat/made-catalog.ts";
import { endless, type ScriptedChatOptions, words } from "../scripted-chat.ts";
import { scriptedToolServices } from "../scripted-tool-services.ts";
import type { ToolServices } from "../tool-services.ts";
import { trialChat } from "../trial-chat.ts";
import { callsTool, echoTool, fails, says } from "../turn/scripted-turn.ts";
import { agentEnd } from "./agent-reports.ts";

type Reply = Iterable<StreamEvent> | AsyncIterable<StreamEvent>;

const services: ToolServices = {
  ...scriptedToolServices,
  permissionContext: async () => ({
    mode: "default",
    rules: { allow: [], ask: [], deny: [] },
    ...{ cwd: "/", home: "/", projectRoot: null, roots: [] },
    isReadOnly: () => false,
  }),
};

/** A Code session whose model makes these replies one after another, and then says "Done". */
async function delegating(
  replies: readonly Reply[],
  subAgent: (prompt: string, request: ChatRequest) => Reply = () => says("Found it"),
  options: ScriptedChatOptions = {},
) {
  const left = [...replies];
  const trial = await trialChat(
    (request) => {
      const [first] = request.messages;
      const part = first?.parts.find(({ type }) => type === "text");
      // The sessions share one model function, and the session of the first message tells them
      // apart. id is assigned further down, which works since no request comes before the first
      // send.
      const isMain = first?.sessionId === id;
      if (isMain) return left.shift() ?? says("Done");
      return subAgent(part?.type === "text" ? part.text : "", request);
    },
    {
      toolServices: services,
      ...options,
    },
  );
  const { chat, repo } = trial;
  const { id } = await repo.create({ mode: "code", title: "Main", model: "test/model" });
  // The end of a turn may start another, for instance when a background sub-agent reports, so one
  // settle isn't enough.
  const idle = async () => {
    while (chat.isRunning(id)) await chat.settle(id);
  };
  const ask = async (text: string) => {
    await chat.send(id, words(text));
    await idle();
  };
  const results = async () =>
    (await repo.branch(id)).messages.flatMap(({ parts }) =>
      parts.flatMap((part) =>
        part.type === "tool_result"
          ? part.content.map((item) => (item.type === "text" ? item.text : "")).join("")
          : [],
      ),
    );
  const tasks = () => chat.tasks.list(id);
  return {
    ...trial,
    ...{ id, idle, ask, results, tasks },
    lines: () => trial.lines(id),
    children: () => repo.children(id),
  };
}

const agentCall = (prompt: string, more: object = {}) =>
  callsTool("Agent", {
    description: `Task ${prompt}`,
    prompt,
    subagent_type: "general-purpose",
    ...more,
  });
const inBackground = { run_in_background: true };

/** One reply with all the calls. */
const together = (...calls: StreamEvent[][]): StreamEvent[] => [
  ...calls.flatMap((events) => events.slice(0, -1)),
  { type: "finish", reason: "tool_use" },
];

test("sub-agents work side by side, and each call leads to its own", async () => {
  const calls = together(agentCall("a"), agentCall("b"), agentCall("c"));
  const trial = await delegating([calls], (prompt) => says(`Report ${prompt}`));
  await trial.ask("Look");
  expect(await trial.results()).toEqual(["Report a", "Report b", "Report c"]);
  const [, reply] = (await trial.repo.branch(trial.id)).messages;
  const linked = reply?.parts.flatMap((part) =>
    part.type === "tool_call" ? part.childSessionId : [],
  );
  const children = await trial.children();
  const kept = () => children.filter(({ id }) => trial.parts.events.seq(id) > 0).length;
  // Sorted on both sides, since sub-agents that start side by side may create their sessions in
  // any order; the results above do keep the order of the calls.
  expect(linked?.toSorted()).toEqual(children.map(({ id }) => id).toSorted());
  expect(children.map(({ title }) => title).toSorted()).toEqual(["Task a", "Task b", "Task c"]);
  expect(trial.tasks().map(({ status }) => status)).toEqual(Array(3).fill("done"));

  expect(kept()).toBe(3);
  await trial.chat.discard(trial.id);
  expect(kept()).toBe(0);
});

test("a sub-agent that fails, or has nothing to say, is reported so", async () => {
  const trial = await delegating([agentCall("a")], () => [fails("provider_auth", false)]);
  await trial.ask("Look");
  expect(await trial.results()).toEqual(["The sub-agent failed: It failed: provider_auth."]);
  expect(trial.tasks()).toMatchObject([{ status: "failed" }]);

  // A blank reply with this error counts as done, unlike the failure above, and " " is trimmed to
  // nothing, which brings the fallback sentence.
  const error = { code: "empty_output", message: "There is no reply." };
  expect(agentEnd([madeMessage("assistant", " ", { error })])).toMatchObject({
    status: "done",
    output: { content: [{ text: "The sub-agent finished without a report." }] },
  });
});

test("a defined sub-agent has its own prompt, tools, model and step limit", async () => {
  const catalog = madeCatalog({
    agents: [
      {
        name: "reader",
        tools: ["Time", "TodoWrite"],
        disallowedTools: ["TodoWrite"],
        model: "haiku",
        maxTurns: 2,
        prompt: async () => "You only read.",
      },
    ],
  });
  const requests: ChatRequest[] = [];
  // Two calls but one sub-agent: "writer" matches no definition, so it gets a sentence back and no
  // session, and the children listed below are only one.
  const trial = await delegating(
    [agentCall("a", { subagent_type: "reader" }), agentCall("a", { subagent_type: "writer" })],
    (_prompt, request) => {
      requests.push(request);
      // Each reply asks for another tool, so the sub-agent would never end by itself; maxTurns
      // stops it after "Step 2", which its report then quotes.
      return [{ type: "text", delta: `Step ${requests.length}` }, ...callsTool("Time")];
    },
    { extensions: async () => catalog },
  );
  // Ultracode itself isn't passed on: the child is expected to have the level xhigh.
  await trial.repo.update(trial.id, { effort: "ultracode" });
  await trial.ask("Look");
  expect(await trial.results()).toEqual([
    "The sub-agent stopped at its step limit before it wrote a report, so its work may be unfinished. Its last message:\n\nStep 2",
    `There is no sub-agent type "writer"; use one from the Agent tool's list.`,
  ]);
  expect(requests[0]?.tools?.map(({ name }) => name)).toEqual(["Time"]);
  expect(requests[0]?.system.map(({ text }) => text).join()).toContain("You only read.");
  expect(await trial.children()).toMatchObject([{ effort: "xhigh", model: "test/model" }]);
});

test("an idle conversation goes on when a sub-agent in the background ends", async () => {
  // Holds the sub-agent back until the first turn is over, so its end meets an idle conversation.
  const finish = Promise.withResolvers<void>();
  const trial = await delegating([agentCall("a", inBackground)], async function* () {
    await finish.promise;
    yield* says("Found <env>");
  });
  await trial.ask("Look");
  expect(await trial.results()).toEqual([expect.stringContaining("is now working")]);
  finish.resolve();
  // idle returns at once while no turn runs, so this waits for more status events before it asks.
  while (trial.told("status").length < 4) await sleep(1);
  await trial.idle();
  // The tag in the sub-agent's answer arrives as ‹env>, so it can't pass for one of the note's
  // own.
  expect((await trial.lines()).slice(-2)).toEqual([
    expect.stringMatching(
      /^user context:The background sub-agent "Task a" has finished.*Found ‹env>$/s,
    ),
    "assistant text:Done (end)",
  ]);
});

test("one that the person stops is told of, but nobody starts a turn for it", async () => {
  const trial = await delegating([agentCall("a", inBackground)], (_, request) => endless(request));
  await trial.ask("Look");
  const [task] = trial.tasks();
  await trial.chat.tasks.stop(trial.id, task?.id ?? "");
  // The note is added when the sub-agent's work has wound up, which may be after stop returns;
  // only then does the next line show that no turn began.
  while (trial.chat.trackWorking(trial.id, task?.sessionId ?? "")) await sleep(1);
  expect(trial.chat.isRunning(trial.id)).toBe(false);
  await trial.ask("And?");
  // The note had waited: it enters with the turn that the person starts, behind their text.
  expect((await trial.lines()).slice(-3)).toEqual([
    "user text:And?",
    expect.stringMatching(/^user context:.*"Task a" was stopped\..*The sub-agent was stopped\.$/s),
    "assistant text:Done (end)",
  ]);
  expect(trial.tasks()).toMatchObject([{ status: "stopped" }]);
});

test("a message that a sub-agent didn't read comes back with its report", async () => {
  const finish = Promise.withResolvers<void>();
  const trial = await delegating([agentCall("a", inBackground)], async function* () {
    await finish.promise;
    yield* says("Found it");
  });
  await trial.ask("Look");
  // Two requests are the conversation's and the third is the sub-agent's. Once that one is out,
  // "Hurry" can't be in it any more, and no further request will read it.
  while (trial.requests.length < 3) await sleep(1);
  const row = await trial.repo.getRow(trial.id);
  const tools = row ? await trial.parts.tools.list(row) : [];
  const [task] = trial.tasks();
  await trialCall(
    tools,
    "SendMessage",
    { to: task?.id, message: "Hurry" },
    { sessionId: trial.id },
  );
  finish.resolve();
  while (trial.chat.trackWorking(trial.id, task?.sessionId ?? "")) await sleep(1);
  await trial.idle();
  // Second to last, because the note starts a turn that ends with "Done".
  expect((await trial.lines()).at(-2)).toMatch(
    /Found it\n+The sub-agent ended before reading this message sent to it:\n- Hurry$/,
  );
});

test("a sub-agent to which the person writes reports when it has answered them as well", async () => {
  const written = Promise.withResolvers<void>();
  const trial = await delegating([agentCall("a")], async function* (_, { messages }) {
    await written.promise;
    yield* says(`Answer to ${messages.length}`);
  });
  // Uses send instead of ask, which would wait for a turn that can't end before written is
  // resolved.
  await trial.chat.send(trial.id, words("Look"));
  while (trial.requests.length < 2) await sleep(1);
  const [child] = await trial.children();
  await trial.chat.queue(child?.id ?? "", words("Look here too"));
  written.resolve();
  await trial.idle();
  // The conversation asks twice and so does the sub-agent. Its second request holds the prompt,
  // its first answer and the person's message, hence "Answer to 3"; the earlier "Answer to 1"
  // isn't reported.
  expect(trial.requests).toHaveLength(4);
  expect(await trial.results()).toEqual(["Answer to 3"]);
});

test("a sub-agent that is stopped where people follow it has no report", async () => {
  // Never settles and heeds no signal, so a Stop that waited for the tool would hang the test.
  const hangs = { ...echoTool, run: () => new Promise<never>(() => {}) };
  const trial = await delegating([agentCall("a")], () => callsTool("Echo"), {
    toolServices: { ...services, mcpTools: async () => [hangs] },
  });
  await trial.chat.send(trial.id, words("Look"));
  while (trial.requests.length < 2) await sleep(1);
  const [child] = await trial.children();
  await trial.chat.stop(child?.id ?? "");
  await trial.idle();
  expect(await trial.results()).toEqual(["The sub-agent was stopped."]);
});

test("what worked in the background is told of when the backend ends", async () => {
  const trial = await delegating([agentCall("a", inBackground)], (_, request) => endless(request));
  await trial.ask("Look");
  // Stops the sub-agent while its parent may not go on either, which is what makes the note name
  // the restart.
  await trial.chat.stopAll();
  expect((await trial.lines()).at(-1)).toContain(
    'The background sub-agent "Task a" was stopped because Velmora restarted.',
  );
});

test("what worked in the background is told of although the backend died", async () => {
  const died = await delegating([agentCall("a", inBackground), agentCall("b")], (_, request) =>
    endless(request),
  );
  await died.chat.send(died.id, words("Look"));
  // Four requests: the first step of the turn, "a", the second step, and "b", for which the
  // conversation is still waiting.
  while (died.requests.length < 4) await sleep(1);
  const { database } = died;
  // A second chat on the same database plays the restarted backend; the first one is never told to
  // stop.
  const { chat, repo, lines } = await trialChat(() => says("I see"), { database });
  await chat.cutOff(await repo.markRunningAsInterrupted());
  await chat.send(died.id, words("And?"));
  await chat.settle(died.id);
  const told = (await lines(died.id)).filter((line) => line.includes("The background sub-agent"));
  // Nothing is said of "b": its call ran in front and was cut off without a result, so the
  // parent's model wasn't waiting for a note.
  expect(told).toEqual([
    expect.stringContaining('"Task a" was stopped because Velmora restarted.'),
  ]);
});

test("a Stop ends sub-agents in front and in the background", async () => {
  const trial = await delegating(
    [together(agentCall("a", inBackground), agentCall("b"))],
    (_, request) => endless(request),
  );
  await trial.chat.send(trial.id, words("Look"));
  // One request of the conversation and one of each sub-agent: all three are at work when the Stop
  // comes.
  while (trial.requests.length < 3) await sleep(1);
  await trial.chat.stop(trial.id);
  // Read without a further wait, so both sub-agents must have ended by the time stop returns.
  const tasks = trial.tasks();
  expect(tasks.map(({ status }) => status)).toEqual(["stopped", "stopped"]);
  expect((await trial.children()).map(({ status }) => status)).toEqual(["idle", "idle"]);
});

test("a conversation has eight sub-agents in the background at most, and any in front", async () => {
  // Nine in the background are one more than fit. The tenth call works in front, needs no such
  // place and still gets its report.
  const many = Array.from({ length: 9 }, (_, n) => agentCall(`${n}`, inBackground));
  const trial = await delegating([together(...many, agentCall("in front"))], (prompt, request) =>
    prompt === "in front" ? says("Found it") : endless(request),
  );
  await trial.ask("Look");
  const results = await trial.results();
  expect(results.filter((text) => text.includes("is now working"))).toHaveLength(8);
  expect(results.at(-2)).toMatch(/^This conversation already has 8 sub-agents/);
  expect(results.at(-1)).toBe("Found it");
});

test("an Ultracode request starts 24 sub-agents, also in turns that their ends begin", async () => {
  const some = (count: number, more?: object) =>
    together(...Array.from({ length: count }, (_, n) => agentCall(`${n}`, more)));
  // 9 and 16 make 25 calls, one above the 24 allowed. "Wait" ends the first turn, so the 16 come
  // in a turn that an ended sub-agent began, and the count must carry on into it.
  const trial = await delegating([some(9, inBackground), says("Wait"), some(16)]);
  await trial.repo.update(trial.id, { effort: "ultracode" });
  await trial.chat.send(trial.id, words("Look"));
  // Between two turns the conversation is idle for a moment, so idle alone could return too early;
  // the last "Done" is awaited first.
  while (!(await trial.lines()).at(-1)?.includes("Done")) await sleep(5);
  await trial.idle();
  const results = await trial.results();
  expect(results).toHaveLength(25);
  expect(results.filter((text) => text.includes("used its sub-agent budget"))).toHaveLength(1);
});
