/*
 * Tests memory with a scripted model: what it learns from conversations, what its tools find, and
 * what people may do with the entries. The backend helper gives each person begin, say and memory,
 * and records what the model was sent, sorted by kind of request. Learning doesn't follow directly
 * on a message but on the start of a later conversation, so the order of begin and say matters.
 * Two people take part in each test, so that entries and chats can be shown to stay with their
 * owner.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Part } from "@velmora/protocol/messages";
import { quietSideRequests, type Rule, type Step } from "@velmora/testkit/model-server/script";
import { expect, test, vi } from "vitest";
import { trialServer } from "../../providers/trial-server.ts";
import { trialBackend } from "./trial-backend.ts";

const model = "local/scripted";

/** A backend for several people, with a model that follows these rules. */
async function backend(rules: readonly Rule[]) {
  // A test's own rules come before the quiet answers to side requests, and the catch-all comes
  // last, where it can't hide either of them.
  const server = await trialServer({
    models: [{ id: "scripted", context: 128_000 }],
    rules: [...rules, ...quietSideRequests, { reply: [{ text: "Done." }] }],
  });
  const trial = await trialBackend();
  const { services, errors } = trial;
  const type = "openai-compatible";
  const provider = { id: "local", type, name: "Ours", baseUrl: server.url(type) };
  await services.settings.set("global", ["providers"], [provider]);
  // The provider is written straight into the settings, so the running providers have to be
  // brought in line before a conversation can use the model.
  await services.providers.syncWithSettings();

  async function person(name: string) {
    const { call, hear } = await trial.person(name);
    const begin = async (more: { temporary?: true; projectId?: string } = {}) =>
      (await call("sessions.create", { mode: "chat", model, ...more })).id;
    /** Sends the message and gives the parts of the conversation once its turn has ended. */
    const say = async (sessionId: string, text: string) => {
      await call("chat.send", { sessionId, parts: [{ type: "text", text }] });
      // Waits for the whole backend, not just this conversation. Messages read earlier could lack
      // the answer.
      while (services.chat.activity().turns > 0) await sleep(5);
      // These are the parts of the whole conversation, not just of the last turn, so tool results
      // pile up from one call of say to the next.
      return (await call("sessions.subscribe", { id: sessionId })).messages.flatMap(
        ({ parts }) => parts,
      );
    };
    const memory = async () => (await call("memory.list", {})).entries;
    return { call, hear, begin, say, memory };
  }
  /** What the model was sent with each request of that kind. */
  const asked = (kind: string) =>
    server.asked.filter((request) => request.kind === kind).map(({ text }) => text);
  return { services, errors, person, asked };
}

/**
 * Memory requests are answered in plain text that holds JSON, in the form { "ops": [...] }.
 */
const ops = (...list: object[]): Step[] => [{ text: JSON.stringify({ ops: list }) }];

const resultsOf = (parts: readonly Part[]) =>
  parts.flatMap((part) =>
    part.type === "tool_result"
      ? part.content.flatMap((content) => (content.type === "text" ? [content.text] : []))
      : [],
  );

test("what a person told in one conversation is known in their next, and to nobody else", async () => {
  const learned = { op: "create", section: "topic", title: "Sailing", details: ["Owns a dinghy"] };
  const { person, asked, errors } = await backend([
    { match: { kind: "memory" }, reply: ops(learned) },
  ]);
  const [ada, bob] = [await person("ada"), await person("bob")];
  const changes = ada.hear("memory.changed");
  await ada.say(await ada.begin(), "I own a dinghy.");
  await ada.say(await ada.begin({ temporary: true }), "I am ill.");
  // Neither finishing a conversation nor starting a temporary one has asked the model to learn
  // anything so far.
  expect(asked("memory")).toEqual([]);

  // Starting this ordinary conversation sets off the learning from the first one.
  const next = await ada.begin();
  // The learning runs in the background, so begin returns before the entry exists.
  await vi.waitFor(() => expect(changes).toHaveLength(1));
  const transcript = "<transcript>\nPerson: I own a dinghy.\n\nAssistant: Done.\n</transcript>";
  // The recorded text is itself JSON, where line breaks are escaped. Stringifying the transcript
  // escapes it the same way, and slice drops the outer quotes. The list has one entry, so the
  // temporary conversation was never sent.
  expect(asked("memory")).toEqual([
    expect.stringContaining(JSON.stringify(transcript).slice(1, -1)),
  ]);
  expect(await ada.memory()).toMatchObject([{ title: "Sailing", details: "- Owns a dinghy" }]);
  await ada.say(next, "Hello");
  expect(asked("chat").at(-1)).toContain("- topic: Sailing (id ");

  expect(await bob.memory()).toEqual([]);
  await bob.say(await bob.begin(), "Hello");
  expect(asked("chat").at(-1)).not.toContain("Sailing");

  // Nobody learns from the open conversation any more, nor may models look into others.
  await ada.call("prefs.set", { path: ["memory", "generate"], value: false });
  await ada.call("prefs.set", { path: ["memory", "searchChats"], value: false });
  const last = await ada.begin();
  await ada.say(last, "Hello again");
  // Switching off both preferences leaves the tool for explicit notes in place and takes away just
  // the search through chats.
  expect(asked("chat").at(-1)).toContain("MemoryUpdate");
  expect(asked("chat").at(-1)).not.toContain("ChatSearch");
  await ada.begin();
  // There is no event to wait for when nothing should happen, so the test allows some time and
  // then checks that the count is still 1.
  await sleep(50);
  expect(asked("memory")).toHaveLength(1);
  expect(errors).toEqual([]);
});

test("a model finds and changes memories, and reads past conversations", async () => {
  const create = { op: "create", section: "person", title: "Eve", details: "Sister\nPlays chess" };
  const { person } = await backend([
    {
      match: { last: "Note it" },
      reply: [{ call: "MemoryUpdate", args: create }],
    },
    { match: { last: "Who?" }, reply: [{ call: "MemorySearch", args: { query: "chess" } }] },
    {
      match: { last: "When?" },
      reply: [{ call: "ChatSearch", args: { query: "the lighthouse" } }],
    },
    {
      match: { last: "past chat matches" },
      // The id exists only at run time, so this reply takes it from the search result: in "-
      // session: abc" the pattern captures "abc".
      reply: ({ last }) => [
        { call: "ChatRead", args: { session_id: /session: (\S+)/.exec(last)?.[1] } },
      ],
    },
  ]);
  const [ada, bob] = [await person("ada"), await person("bob")];
  // Bob's message would match the same search. The expected count of 1 further down shows that it
  // isn't found for ada.
  await bob.say(await bob.begin(), "My lighthouse is secret");
  await ada.say(await ada.begin(), "We saw a lighthouse");

  const id = await ada.begin();
  const [saved] = resultsOf(await ada.say(id, "Note it"));
  expect(saved).toMatch(/^Saved the memory "Eve" \(id: [\w-]+\)\.$/);
  const [, found] = resultsOf(await ada.say(id, "Who?"));
  expect(found).toMatch(/^1 memory matches "chess":\n- id: \S+ \| person \| Eve\n/);
  // The earlier questions left one result each, at 0 and 1. This one adds two, the search and then
  // the reading that its result sets off.
  const [, , hits, chat] = resultsOf(await ada.say(id, "When?"));
  expect(hits).toMatch(/^1 past chat matches "the lighthouse"[^\n]*\n- session: /);
  expect(chat).toMatch(/: messages 1–2 of 2\.\n\n### Person · \S+ · id \S+\nWe saw a lighthouse\n/);
  expect(await bob.memory()).toEqual([]);
});

test("people see, change and delete what is remembered", async () => {
  const { person, services, asked } = await backend([
    {
      match: { kind: "memory", last: "I speak Dutch" },
      reply: ops({ op: "update", section: "profile", add: "Speaks Dutch" }, { op: "dance" }),
    },
    {
      match: { kind: "memory", last: "pasted export" },
      reply: ops(
        { op: "create", section: "topic", title: "Chess", details: "Plays online" },
        { op: "update", section: "profile", remove: "Speaks Dutch" },
      ),
    },
    { match: { kind: "memory", last: "Break" }, reply: [{ fault: "bad-key" }] },
  ]);
  const [ada, bob] = [await person("ada"), await person("bob")];
  const instructed = await ada.call("memory.instruct", { text: "I speak Dutch" });
  // The unknown operation "dance" is dropped without failing the rest, and updating a profile that
  // doesn't exist yet counts as creating it.
  expect(instructed.changes).toMatchObject([{ op: "created", title: "Profile" }]);
  const imported = await ada.call("memory.import", { text: "# Games\nPlays chess online" });
  expect(imported.changes.map(({ op, title }) => `${op} ${title}`)).toEqual([
    "created Chess",
    "updated Profile",
  ]);
  const [profile, chess] = await ada.memory();
  expect(profile?.details).toBe("- Speaks Dutch");

  const id = chess?.id ?? "";
  const edit = { id, details: "Plays at a club" };
  // Editing by hand is refused until the global setting below allows it, even for the owner.
  await expect(ada.call("memory.update", edit)).rejects.toMatchObject({
    data: { code: "forbidden" },
  });
  await services.settings.set("global", ["memory", "manualEditing"], true);
  // The plain line comes back as a list item, "- Plays at a club".
  expect(await ada.call("memory.update", edit)).toMatchObject({ details: "- Plays at a club" });

  // Bob gets the same answer as for an id that never existed, so it doesn't tell him that the
  // entry is there.
  const gone = { data: { code: "not_found" }, message: "That memory no longer exists." };
  await expect(bob.call("memory.get", { id })).rejects.toMatchObject(gone);
  await expect(bob.call("memory.update", edit)).rejects.toMatchObject(gone);
  await expect(bob.call("memory.delete", { id })).rejects.toMatchObject(gone);
  // Shows that bob's refused attempts left the entry in place.
  expect(await ada.call("memory.get", { id })).toMatchObject({ title: "Chess" });
  const changes = ada.hear("memory.changed");
  await ada.call("memory.delete", { id });
  expect([(await ada.memory()).length, changes.length]).toEqual([1, 1]);

  await expect(ada.call("memory.instruct", { text: "Break" })).rejects.toMatchObject({
    data: { code: "memory_failed" },
    message: expect.stringMatching(/^Memory couldn't be updated: ./),
  });
  // An unknown model has to be refused before any request goes out, so the count must not move.
  const before = asked("memory").length;
  await expect(
    ada.call("memory.instruct", { text: "Hello", model: "local/unknown" }),
  ).rejects.toMatchObject({ data: { code: "model_unavailable" } });
  expect(asked("memory")).toHaveLength(before);
});
