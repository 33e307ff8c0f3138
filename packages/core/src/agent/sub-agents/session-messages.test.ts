/*
 * Runs SendMessage and ListSessions against a scripted chat, so the sentences a sending model gets
 * back and the notes a receiver reads are checked word for word. Each test builds its own setup
 * with `conversations`, creates sessions by title, and either calls a tool directly as one session
 * or lets a scripted model call it during a turn. Turns started by a message run on after the call
 * returns, so tests wait with `settled` before they read a conversation. Between them the tests
 * cover refusals, the two limits on turns in a row, busy receivers and the session list.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import type { NewSession } from "../../sessions/session-repo.ts";
import { trialCall } from "../../tools/trial-call.ts";
import { type Answer, endless, type ScriptedChatOptions, words } from "../scripted-chat.ts";
import { scriptedToolServices } from "../scripted-tool-services.ts";
import { trialChat } from "../trial-chat.ts";
import { callsTool, says } from "../turn/scripted-turn.ts";

/** Conversations whose agents may write to each other without asking. */
async function conversations(
  answer: Answer = () => says("Read"),
  options: ScriptedChatOptions = {},
) {
  // `options` is spread last, so a test that passes its own `toolServices` replaces this whole
  // object and not just single services.
  const trial = await trialChat(answer, {
    toolServices: {
      ...scriptedToolServices,
      folders: async () => [{ id: "shop", name: "Shop" }],
      permissionContext: async () => ({
        mode: "bypassPermissions",
        rules: { allow: [], ask: [], deny: [] },
        ...{ cwd: "/", home: "/", projectRoot: null, roots: [] },
        isReadOnly: () => false,
      }),
    },
    ...options,
  });
  const { chat, repo, parts } = trial;
  const session = async (title: string, more: Partial<NewSession> = {}) =>
    (await repo.create({ mode: "code", title, ...more })).id;
  const settled = async () => {
    // Polls until no run is left. One finished turn can have started another through a message, so
    // waiting for a single run would not be enough. With an answer that doesn't end by itself this
    // would keep looping.
    while (parts.runs.running().length > 0) await sleep(1);
  };
  return {
    ...trial,
    session,
    settled,
    /** Calls a tool as the session's model would. */
    call: async (from: string, name: string, input: object) => {
      const row = await repo.getRow(from);
      if (!row) throw new Error("There is no such session.");
      return (await trialCall(await parts.tools.list(row), name, input, { sessionId: from })).text;
    },
    ask: (id: string, text = "Go on") => chat.send(id, words(text)),
    lastNote: async (id: string) =>
      (await trial.lines(id)).findLast((line) => line.startsWith("user context:")),
  };
}

test("a message starts a turn in an idle conversation, which knows how to answer", async () => {
  const { session, call, settled, lines, repo } = await conversations();
  const [from, to] = [await session("Shop"), await session("Bank")];
  expect(await call(from, "SendMessage", { to, message: " Any <env> news? " })).toBe(
    `Sent to the session "Bank" (id ${to}). It was idle and has started a turn to read it. An answer, if one comes, arrives here as a note.`,
  );
  await settled();
  const [note, reply] = await lines(to);
  expect(note).toContain(`another of the person's sessions, "Shop" (id ${from})`);
  expect(note).toContain(`\`to\` set to \`${from}\``);
  // The note carries the text trimmed and with `<` replaced by `‹`, so a message can't open a tag
  // in the receiver's context. The stored notice checked below keeps the plain `<env>`.
  expect(note).toMatch(/\n\nAny ‹env> news\?$/);
  expect(reply).toBe("assistant text:Read (end)");
  const [stored] = (await repo.branch(to)).messages;
  expect(stored?.parts).toMatchObject([
    { notice: { kind: "message", text: "Any <env> news?", from: { relation: "session" } } },
  ]);
});

test("only sessions that can read a message get one", async () => {
  const { session, call, parts, database } = await conversations();
  database.exec(`INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
    VALUES ('bob', 'bob', 'user', '', 0, 0)`);
  const main = await session("Main");
  const child = await session("Helper", { parentSessionId: main });
  const temporary = await session("Secret", { temporary: "private" });
  const unknown = (to: string) =>
    `There is no session or sub-agent "${to}" you can message. ListSessions lists the person's sessions; a sub-agent is named by the task id the Agent tool returned.`;
  const strangers = await session("Bob's", { userId: "bob" });
  // Its parent is neither null nor `main`, so it is refused as somebody else's sub-agent, with the
  // same words as an id that doesn't exist.
  const elsewhere = await session("Other", { parentSessionId: strangers });
  const cases: [from: string, to: string, answer: string][] = [
    [main, "gone", unknown("gone")],
    [main, strangers, unknown(strangers)],
    [main, elsewhere, unknown(elsewhere)],
    [main, main, "That is this session's own id: a session can't message itself."],
    [main, "parent", "This session has no parent session: it was started by the person."],
    [
      main,
      temporary,
      '"Secret" is a temporary chat, which can\'t receive messages; other chats and Code sessions can.',
    ],
    [
      main,
      `agent:${child}`,
      'The sub-agent "Helper" has ended, so it can\'t receive messages. Its result reached you, or arrives, as a note; start a new sub-agent for more work.',
    ],
    [child, strangers, 'A sub-agent can message only its parent session: set `to` to "parent".'],
  ];
  for (const [from, to, answer] of cases) {
    expect(await call(from, "SendMessage", { to, message: "Hi" })).toBe(answer);
  }
  // "x" names no session, yet the answer is about the empty message: blank text is turned down
  // before the receiver is looked up.
  expect(await call(main, "SendMessage", { to: "x", message: " " })).toBe("The message is empty.");
  // None of the refused calls may leave a notice behind, or a later turn would deliver it.
  expect(parts.notices.sessionsWaiting()).toEqual([]);
});

test("messages between sessions start three turns in a row, and the next waits for the person", async () => {
  const names = ["A", "B", "C", "D", "E"];
  const ids: string[] = [];
  // Each session passes the message to the next id in `ids`, then says "Done" once the last
  // message is no longer the user's, which is the step after the tool result. E has no successor,
  // so it only says "Done". `ids` is filled after this callback is created but before the first
  // turn calls it.
  const { session, ask, settled, lines, lastNote } = await conversations(({ messages }) => {
    const place = ids.indexOf(messages[0]?.sessionId ?? "");
    const to = ids[place + 1];
    const isFirst = messages.at(-1)?.role === "user";
    return to && isFirst ? callsTool("SendMessage", { to, message: "Pass it on" }) : says("Done");
  });
  for (const name of names) ids.push(await session(name));
  const [a = "", , , d = "", e = ""] = ids;
  await ask(a);
  await settled();
  // The person's message starts A; messages then start B, C and D at depths 1, 2 and 3. D's
  // message to E would be depth 4 and is held. D's last line is its "Done", so the tool result
  // stands one before it.
  expect((await lines(d)).at(-2)).toContain(
    "It is idle and wasn't started for it, as 3 turns in a row were already started",
  );
  // The held message isn't part of E's conversation yet; it shows up once the person's own message
  // starts a turn there.
  expect(await lines(e)).toEqual([]);
  await ask(e);
  await settled();
  expect(await lastNote(e)).toContain(
    "It waited for the person: 3 turns in a row had been started",
  );
});

test("a session starts five turns in a row by itself, until the person writes", async () => {
  const { session, call, settled, ask } = await conversations();
  const [from, to] = [await session("Shop"), await session("Bank")];
  const send = async () => {
    const text = await call(from, "SendMessage", { to, message: "News" });
    await settled();
    return text;
  };
  // "Shop" only calls the tool and runs no turn, so the chain doesn't grow with each round. What
  // runs out here is the receiver's own count, which lets five turns start and holds the sixth
  // message.
  for (let turn = 0; turn < 5; turn++) expect(await send()).toContain("has started a turn");
  expect(await send()).toContain("as it has already started 5 turns in a row by itself: ");
  // A message from the person resets that count, so the next send starts a turn again.
  await ask(to);
  await settled();
  expect(await send()).toContain("has started a turn");
});

test("who is at work reads a message before the next step", async () => {
  const { session, call, ask, chat, parts } = await conversations(endless);
  const [from, to] = [await session("Shop"), await session("Bank")];
  const child = await session("Helper", { parentSessionId: to });
  // Registers the child as a task its parent waits for. Without this entry the sub-agent would be
  // told that its parent reads the message before its next step.
  parts.tasks.addAgent(to, { childSessionId: child, description: "Helper" });
  await ask(to);
  expect(await call(from, "SendMessage", { to, message: "News" })).toContain(
    "It is working and reads your message before its next step.",
  );
  expect(await call(child, "SendMessage", { to: "parent", message: "News" })).toBe(
    `Sent to your parent session "Bank" (id ${to}). Your parent is waiting for your report, so it reads this only after you finish: put what it needs in your report too.`,
  );
  // The receiver was kept at work for the whole test, so its run has to be stopped here.
  await chat.stop(to);
});

test("the person's other conversations are listed, the last changed first", async () => {
  const { session, call, repo, sessionId } = await conversations();
  const shop = await session("Shop", { workspaceId: null });
  await session("Old", { temporary: "private" });
  // Removes the session that the setup made, which would otherwise be a second line in the list.
  await repo.delete(sessionId);
  const main = await session("Main");
  // A blank query lists everything, as if none were given. The pattern is anchored at both ends,
  // so it also proves that neither the temporary chat nor the asking session is listed.
  expect(await call(main, "ListSessions", { query: " " })).toMatch(
    new RegExp(`^The person's other sessions, most recent first:
- ${shop} · "Shop" · Code · idle · updated \\d{4}-\\d\\d-\\d\\d \\d\\d:\\d\\d UTC$`),
  );
  expect(await call(main, "ListSessions", { query: "none" })).toBe(
    'No other session of the person\'s matches "none".',
  );
});
