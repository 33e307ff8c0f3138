/*
 * Runs the service with real child processes and a scripted model server, whose rules pick a reply
 * by how often they were used or by the last words. `trial.said()` tells what was written to the
 * program, `trial.cli.starts()` which processes were launched, and `trial.server.asked` what the
 * program sent on to the model. Compared with each other, they show whether a turn went on in a
 * live process, resumed its session or began anew with a transcript. The remaining tests cover
 * cancelling, failures, plan usage and the separation of people.
 */
import type { Message, Part } from "@velmora/protocol/messages";
import type { Step } from "@velmora/testkit/model-server/script";
import { expect, test, vi } from "vitest";
import { runTurn } from "../agent/turn/run-turn.ts";
import { outline, personSays, scriptedTurn } from "../agent/turn/scripted-turn.ts";
import type { ChatRequest, StreamEvent } from "../providers/model-adapter.ts";
import {
  chatRequest,
  eventsOf,
  provider,
  readTool,
  trialDeps,
} from "../providers/trial-provider.ts";
import { madeMessage } from "../sessions/made-message.ts";
import { createClaudeCodeAdapter } from "./claude-code-adapter.ts";
import { trialClaudeCode } from "./trial-claude-code.ts";

// Each of many processes takes a second to start while the whole suite runs.
vi.setConfig({ testTimeout: 60_000 });

/**
 * Ids are given by hand because a run remembers a conversation by the ids of its messages; a turn
 * has to repeat those of the turns before.
 */
const message = (id: string, role: Message["role"], ...parts: (Part | string)[]): Message =>
  madeMessage(role, parts, { id });

/**
 * `Read` is on offer unless `more` says otherwise, so that a scripted call to it is handed to the
 * caller and the run waits for its result.
 */
const ask = (messages: Message[], more: Partial<ChatRequest> = {}) =>
  chatRequest({ model: "claude-opus-4-5", messages, tools: [readTool], ...more });

const text = (text: string) => ({ type: "text", text });

const called = (id: string): Part => ({ type: "tool_call", id, name: "Read", input: {} });
const result = (callId: string, text: string): Part => ({
  type: "tool_result",
  callId,
  content: [{ type: "text", text }],
});

test("goes on after each tool, and brings the next turn only what is new", async () => {
  await using trial = await trialClaudeCode({
    rules: [
      {
        match: { use: 1 },
        reply: [
          { thinking: "First", signature: "s1" },
          { call: "Echo", args: { text: "one" } },
        ],
      },
      {
        match: { use: 2 },
        reply: [
          { thinking: "Then", signature: "s2" },
          { call: "Echo", args: { text: "two" } },
        ],
      },
      { match: { last: "two" }, reply: [{ text: "Both done." }] },
      { match: { last: "Thanks" }, reply: [{ text: "Welcome." }] },
    ],
  });
  const { options, stored, repo, sessionId } = await scriptedTurn([]);
  const adapter = createClaudeCodeAdapter(provider("claude-code", "claude-code://local"), {
    claudeCode: trial.service,
    readBlob: trialDeps.readBlob,
  });
  // Whatever adapter `options` may bring is replaced by the one under test; the store and the
  // session stay those of the scripted turn.
  const turn = () =>
    runTurn({
      ...options,
      adapter,
      model: { ...options.model, modelId: "claude-opus-4-5" },
      // The history is read from the store whenever this is called, so it includes tool results
      // that were stored since the turn began.
      prepare: async () => ({ messages: await repo.history(sessionId), maxOutputTokens: 8000 }),
    });
  expect(await turn()).toMatchObject({ stopReason: "end", error: null });
  // One turn spans three replies: each `tool_use` is followed by its result, and the last reply
  // ends the turn.
  expect((await stored()).map(outline)).toEqual([
    "user text:Go on",
    "assistant thinking:First call:Echo (tool_use)",
    'tool result:{"text":"one"}',
    "assistant thinking:Then call:Echo (tool_use)",
    'tool result:{"text":"two"}',
    "assistant text:Both done. (end)",
  ]);

  // The new message has to follow the last stored one to continue this conversation.
  const parentId = (await stored()).at(-1)?.id ?? null;
  await repo.insertMessage({ ...personSays(sessionId, "Thanks"), parentId });
  expect(await turn()).toMatchObject({ stopReason: "end", error: null });
  // Two rounds of tools and a second turn took just two user messages and one process: results of
  // calls reach the program through the tool bridge and aren't written to it as messages.
  expect(trial.said()).toEqual([[text("Go on")], [text("Thanks")]]);
  expect(trial.cli.starts()).toHaveLength(1);
  // The program sends the model its own thinking back.
  expect(JSON.stringify(trial.server.asked.at(-1)?.body)).toContain('"signature":"s2"');
  trial.server.assertClean();
});

test("resumes the conversation in a new process when the old one ended or no longer fits", async () => {
  await using trial = await trialClaudeCode(
    { rules: [{ reply: [{ text: "Yes." }] }] },
    { idleMs: 50 },
  );
  const { service, cli } = trial;
  const history = [message("1", "user", "One")];
  // Sends the history as it stands and only then adds the reply and the next words. So
  // `turn("Two")` asks about "One", and "Four" is never sent.
  const turn = async (words: string, more: Partial<ChatRequest> = {}) => {
    await eventsOf(service.stream(null, ask([...history], more)));
    const id = String(history.length);
    history.push(message(`${id}r`, "assistant", "Yes."), message(`${id}n`, "user", words));
  };
  await turn("Two");
  // Its process has ended by now, but the program still knows the conversation.
  await new Promise((resolve) => setTimeout(resolve, 200));
  await turn("Three");
  // Another system prompt and effort no longer fit the way the process was started, so it is
  // replaced even if it still runs. The effort `ultracode` reaches the command line as `xhigh`.
  await turn("Four", { system: [{ text: "Be brief." }], effort: "ultracode" });
  // Each process was told only the newest words, the resumed ones included.
  expect(trial.said()).toEqual([[text("One")], [text("Two")], [text("Three")]]);
  const [first, second, third] = cli.starts().map(({ args }) => args);
  expect(first).not.toContain("--resume");
  expect(second).toContain("--resume");
  expect(third?.join(" ")).toMatch(/--effort xhigh .*--resume /);
  // Three questions and two answers: the program adds the earlier four messages from its own
  // history.
  expect(trial.server.asked.at(-1)?.body.messages).toHaveLength(5);
});

test("tells a new run what was said before, when the old one can't go on", async () => {
  await using trial = await trialClaudeCode({
    rules: [
      {
        match: { use: 1 },
        reply: [
          { call: "Read", id: "a" },
          { call: "Read", id: "b" },
        ],
      },
      { reply: [{ text: "Seen." }] },
    ],
  });
  const { service } = trial;
  const first = message("1", "user", "Look");
  const reply = message("2", "assistant", "Looking", called("a"), called("b"));
  // The stream ends with the reply, while the process stays and waits for the results of both
  // calls.
  const events = await eventsOf(service.stream(null, ask([first])));
  expect(events.filter(({ type }) => type === "tool_call_end")).toHaveLength(2);
  expect(events.at(-1)).toEqual({ type: "finish", reason: "tool_use" });

  // Only one of the two results came.
  const half = message("3", "tool", result("a", "x".repeat(6001)));
  // With one result of two, the waiting run can't go on, so another run is started and told
  // everything in a transcript.
  await eventsOf(service.stream(null, ask([first, reply, half])));
  // The transcript shortens long results: of 6001 characters, 6000 are kept and a mark follows.
  const [transcript, words] = trial.said().at(-1) as { text: string }[];
  expect(words).toEqual(text("Continue from where the transcript ends."));
  expect(transcript?.text).toContain(
    `<transcript>\n[person]\nLook\n\n[you]\nLooking\n\n[you called Read]\n{}\n\n[you called Read]\n{}\n\n[result]\n${"x".repeat(6000)}\n… (shortened)\n</transcript>`,
  );

  // The first run still waits for both, and takes what the person said meanwhile.
  const both = message("3b", "tool", result("a", "A"), result("b", "B"));
  const note = message("4", "user", "Hurry", { type: "image", mime: "image/png", blob: "dot" });
  await eventsOf(service.stream(null, ask([first, reply, both, note])));
  // Still the first question and the transcript: the note travelled with the results instead of
  // being written as a message of its own.
  expect(trial.said()).toHaveLength(2);
  const brought = JSON.stringify(trial.server.asked.at(-1)?.body.messages);
  // The order counts: the last result comes first, then the person's words, then their image.
  expect(brought).toMatch(/"text":"B".*"text":"Hurry".*"type":"image"/);
  trial.server.assertClean();
});

test("gives up a run whose results never come", async () => {
  await using trial = await trialClaudeCode({ rules: [{ reply: [{ call: "Read", id: "a" }] }] });
  // The run sets its timer when the reply ends, so the fakes must be in place before that, or
  // advancing the time wouldn't reach it. Only these two functions are replaced, as the real
  // process and server still need everything else.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    const first = message("1", "user", "Look");
    await eventsOf(trial.service.stream(null, ask([first])));
    // A day is well beyond the six hours that a run awaits results, so its timer fires and drops
    // it.
    vi.advanceTimersByTime(24 * 60 * 60 * 1000);
    const late = [
      first,
      message("2", "assistant", called("a")),
      message("3", "tool", result("a", "A")),
    ];
    // Both the call and its result are here, but the run that made the call is gone. A second
    // process has to learn of them from a transcript.
    await eventsOf(trial.service.stream(null, ask(late)));
    expect(JSON.stringify(trial.said().at(-1))).toContain("<transcript>");
    expect(trial.cli.starts()).toHaveLength(2);
  } finally {
    // Done in `finally`, so that a failed expectation doesn't leave later tests with timers that
    // stand still.
    vi.useRealTimers();
  }
});

/**
 * Signal 0 does nothing to a process but fails once it no longer exists. A process takes a while
 * to exit after it is told to, hence the repeated tries.
 */
const gone = (pid: number) =>
  vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow(), { timeout: 30_000 });

test("ends the process of a reply that is cancelled, or that nobody reads on", async () => {
  await using trial = await trialClaudeCode({
    rules: [{ reply: [{ text: "Well" }, { fault: "silence" }] }],
  });
  const { service, cli } = trial;
  const stop = new AbortController();
  const events: StreamEvent[] = [];
  const messages = [message("1", "user", "Talk")];
  // The model falls silent after "Well", so it is the abort on the first event that brings the
  // stream to its end.
  for await (const event of service.stream(null, ask(messages, { signal: stop.signal }))) {
    events.push(event);
    stop.abort();
  }
  expect(events.at(-1)).toEqual({ type: "finish", reason: "aborted" });
  // A signal that is aborted beforehand ends the stream without starting a process, which is why
  // only two starts are counted below.
  expect(await eventsOf(service.stream(null, ask(messages, { signal: stop.signal })))).toEqual([
    { type: "finish", reason: "aborted" },
  ]);
  // Leaving the loop calls the iterator's `return`, and that alone has to end the process; no
  // signal is given here.
  for await (const _ of service.stream(null, ask(messages))) break;
  const pids = cli.starts().map(({ pid }) => pid);
  expect(pids).toHaveLength(2);
  for (const pid of pids) await gone(pid);
});

/**
 * Each entry pairs the scripted reply with the error that the last event must carry. `cliExit`
 * ends the program itself with that code, and `cliLine` has it print the given line, for failures
 * that don't come from the model's answer. `retryable` is true where the same request may succeed
 * later, and false where the person has to act first.
 */
const failures: Record<string, [reply: object[], error: object]> = {
  "a crash": [
    [{ text: "Ouch" }, { event: { cliExit: 3, error: "Out of memory" } }],
    {
      code: "provider_error",
      message: "Claude Code ended unexpectedly (exit code 3): Out of memory",
      retryable: true,
    },
  ],
  "a spent plan": [
    [{ fault: "busy", status: 429, message: "Limit reached" }],
    { code: "provider_quota", message: "Limit reached", retryable: false },
  ],
  "a long conversation": [
    [{ fault: "too-long" }],
    { code: "context_overflow", message: "Prompt is too long", retryable: false },
  ],
  "a reason among others": [
    [
      {
        event: {
          cliLine: {
            ...{ type: "result", subtype: "error_during_execution", is_error: true },
            errors: ["The service fell over", "Twice"],
          },
        },
      },
    ],
    { code: "provider_error", message: "The service fell over\nTwice", retryable: true },
  ],
  "a lost sign-in": [
    [{ fault: "bad-key" }],
    {
      code: "provider_auth",
      message: "Claude is not signed in. Sign in under Settings › Providers.",
      fix: "settings/providers",
      retryable: false,
    },
  ],
};

test.each(Object.entries(failures))("tells of %s", async (_, [reply, error]) => {
  await using trial = await trialClaudeCode({ rules: [{ reply: reply as never }] });
  // A failure arrives as the last event of the stream; the stream itself doesn't throw.
  const events = await eventsOf(trial.service.stream(null, ask([message("1", "user", "Hi")])));
  expect(events.at(-1)).toEqual({ type: "finish", reason: "error", error });
});

test("reads how much of the plan is used, and when there is more", async () => {
  const info = { status: "allowed", rateLimitType: "five_hour", utilization: 0.4567 };
  const line = { type: "rate_limit_event", rate_limit_info: { ...info, resetsAt: 4_600 } };
  await using trial = await trialClaudeCode(
    {
      rules: [
        { match: { use: 1 }, reply: [{ event: { cliLine: line } }, { text: "Hi" }] },
        { reply: [{ fault: "busy", status: 429 }] },
      ],
    },
    { now: () => 1_000_000 },
  );
  const ends = async () =>
    (await eventsOf(trial.service.stream(null, ask([message("1", "user", "Hi")])))).at(-1);
  await ends();
  // 0.4567 becomes 456.7 thousandths, rounded to 457, and so 45.7 percent. The program gives the
  // reset in seconds, which become milliseconds: 4,600 turns into 4,600,000.
  expect(trial.service.planUsage(null)).toEqual({ usedPercent: 45.7, resetsAt: 4_600_000 });
  // The reset time kept from the first reply tells when to retry: 4,600,000 less the clock's
  // 1,000,000 leaves 3,600,000 milliseconds, an hour.
  expect(await ends()).toMatchObject({
    error: { code: "provider_quota", retryAfterMs: 3_600_000 },
  });
});

// The program waits for the first call's result for ever, and answers the second one by itself.
test.each<[string, Step[], string, Message]>([
  [
    "was cut off behind a call",
    [{ call: "Read", id: "a" }, { end: "length" }],
    "max_tokens",
    message("3", "user", "Go on"),
  ],
  [
    "called a tool that there isn't",
    [{ call: "Sing", id: "a" }],
    "tool_use",
    message("3", "tool", result("a", "Unknown tool")),
  ],
])("starts anew after a reply that %s", async (_, steps, reason, follows) => {
  // Only the first reply is the troubled one; whatever is asked later gets "Hi".
  await using trial = await trialClaudeCode({
    rules: [{ match: { use: 1 }, reply: steps }, { reply: [{ text: "Hi" }] }],
  });
  const first = message("1", "user", "Look");
  const events = await eventsOf(trial.service.stream(null, ask([first])));
  // The caller still learns the model's own reason and sees no error, although the run has been
  // dropped by then.
  expect(events.at(-1)).toEqual({ type: "finish", reason });
  const next = [first, message("2", "assistant", called("a")), follows];
  const reply = await eventsOf(trial.service.stream(null, ask(next)));
  // A normal end shows that the follow-up was answered by a new run, since the old one could not
  // take it up.
  expect(reply.at(-1)).toEqual({ type: "finish", reason: "end" });
});

test("tells of a failure also when the process before had no time to end its reply", async () => {
  // The extra `message_stop` ends the second reply for the caller, while the wait keeps the
  // model's stream open. The program therefore hasn't reported the result of that reply when the
  // third turn comes.
  await using trial = await trialClaudeCode({
    rules: [
      { match: { use: 1 }, reply: [{ text: "One" }] },
      {
        match: { use: 2 },
        reply: [{ text: "Two" }, { event: { type: "message_stop" } }, { wait: 5000 }],
      },
      { reply: [{ fault: "too-long" }] },
    ],
  });
  const history: Message[] = [];
  // The id doubles as the words, and each turn sends the whole history so far.
  const turn = async (id: string, more: Partial<ChatRequest> = {}) => {
    history.push(message(id, "user", id));
    const events = await eventsOf(trial.service.stream(null, ask([...history], more)));
    history.push(message(`${id}r`, "assistant", "Yes."));
    return events.at(-1);
  };
  await turn("1");
  expect(await turn("2")).toEqual({ type: "finish", reason: "end" });
  // The new prompt needs a new process, whose messages are counted from zero. If the counts
  // carried over, three messages would be sent and only two results seen; the failure would pass
  // for the result of an earlier message and never be told.
  const failed = await turn("3", { system: [{ text: "Be brief." }] });
  expect(failed).toMatchObject({ reason: "error", error: { code: "context_overflow" } });
});

test("keeps people apart on a server, and the backend's keys to itself", async () => {
  await using trial = await trialClaudeCode(
    { rules: [{ reply: [{ text: "Hi" }] }] },
    { desktop: false, env: { ANTHROPIC_API_KEY: "secret", LC_ALL: "C" } },
  );
  const { service, cli, dir } = trial;
  // A lone question without tools is a one-off: its session isn't saved, and its process ends
  // without waiting out the idle time.
  const oneOff = () => ask([message("1", "user", "Hi")], { tools: [] });
  await eventsOf(service.stream("an/na", oneOff()));
  const [start] = cli.starts();
  // The slash in the person's id would make a further folder level, so it becomes an underscore in
  // the folder's name. Of the backend's own variables, `LC_ALL` is passed on and the key below is
  // not.
  expect(start?.env).toMatchObject({
    CLAUDE_CONFIG_DIR: `${dir}/data/people/u-an_na`,
    DISABLE_AUTOUPDATER: "1",
    LC_ALL: "C",
  });
  expect(start?.env).not.toHaveProperty("ANTHROPIC_API_KEY");
  expect(start?.args).toContain("--no-session-persistence");
  await gone(start?.pid ?? 0);
  expect(service.envFor("/x").CLAUDE_CONFIG_DIR).toBe("/x");

  // Each person has a folder for the program's settings, so signing one out leaves the other
  // signed in.
  await service.signOut("an/na");
  expect(await service.status("an/na")).toEqual({ installed: true, signedIn: false });
  expect((await service.status("ben")).signedIn).toBe(true);
});
