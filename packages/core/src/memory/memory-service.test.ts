/*
 * Drives the memory service through a scripted set-up in which the test itself supplies the
 * model's replies and moves the clock. Background reading is checked by catching the requests that
 * reach the model and comparing the transcripts in them. Model changes are checked by what ends up
 * in the repository, whether they come from an instruction or from a conversation's tool. Control
 * goes back and forth: a test adds messages, tells the service that a turn has ended, passes time,
 * then lets pending promises run before it looks at the outcome.
 */
import { setImmediate } from "node:timers/promises";
import type { MemoryEntry } from "@velmora/protocol/memory";
import { describe, expect, test } from "vitest";
import {
  materialOf,
  type ScriptedChat,
  type ScriptedMemory,
  scriptedMemory,
} from "./scripted-memory.ts";

const MINUTE = 60_000;
const chess = { op: "create", section: "topic", title: "Chess", details: ["Plays online"] };
/**
 * Details are kept as text with "- " before each fact, so the list ["Plays online"] shows up in
 * the expectations as "Chess: - Plays online".
 */
const outline = ({ title, details }: MemoryEntry) => `${title}: ${details}`;

describe("reading conversations in the background", () => {
  /** Reads the conversations that wait for it, and gives each transcript that the model got. */
  async function learn({ memory, asked }: ScriptedMemory, chat: ScriptedChat) {
    // Remembers how many requests there were, so that a second call in the same test returns just
    // its own transcripts.
    const before = asked.length;
    // The ended turn puts the conversation in line, and the session start gets it read at once:
    // the clock isn't moved here, so the ten minutes play no part.
    memory.turnEnded(await chat.row());
    memory.sessionStarted("ada");
    await settled();
    return asked
      .slice(before)
      .map((request) => /<transcript>\n([\s\S]*)\n<\/transcript>/.exec(materialOf(request))?.[1]);
  }
  const settled = async () => {
    // Timers of the scripted clock start work that goes through several promises. Thirty passes of
    // the event loop give that chain room to finish without waiting in real time.
    for (let round = 0; round < 30; round++) await setImmediate();
  };

  test("happens once, ten minutes after the last turn", async () => {
    const { memory, chat, clock, asked, repo } = scriptedMemory(() => [chess]);
    const { say, row } = await chat();
    for (const text of ["One", "Two"]) {
      await say(text);
      memory.turnEnded(await row());
      // The second turn comes at minute 9 and the loop ends at minute 18, nine minutes after it. A
      // wait that counted from the first turn would have ended at minute 10, so the empty list
      // shows that each turn starts the wait anew.
      clock.pass(9 * MINUTE);
      await settled();
    }
    expect(asked).toEqual([]);
    clock.pass(MINUTE);
    await settled();
    // Another hour without a new turn must not lead to a second reading.
    clock.pass(60 * MINUTE);
    await settled();
    expect(asked).toHaveLength(1);
    expect(repo.list("ada").map(outline)).toEqual(["Chess: - Plays online"]);
  });

  test("reads what is new, but nothing from the time when others wrote too", async () => {
    const trial = scriptedMemory();
    const chat = await trial.chat();
    const { id: first } = await chat.say("One");
    expect(await learn(trial, chat)).toEqual(["Person: One"]);
    // Neither the guest's message nor the assistant's reply to the guest may reach the transcript,
    // although both stand between two messages of the person.
    await chat.say("My secret", { author: "guest" });
    await chat.say("I keep it", { role: "assistant", author: "guest" });
    await chat.say("Two");
    expect(await learn(trial, chat)).toEqual(["Person: Two"]);
    trial.told.shared = true;
    await chat.say("Three");
    expect(await learn(trial, chat)).toEqual([]);
    trial.told.shared = false;

    // Moving the head back to "One" makes the next message start a new branch. The transcript then
    // holds "One" again, though it was read before, and nothing of "Two" or "Three", which lie on
    // the branch left behind.
    await trial.sessions.patchQuietly(chat.id, { headMessageId: first });
    await chat.say("Another branch");
    expect(await learn(trial, chat)).toEqual(["Person: One\n\nPerson: Another branch"]);
  });

  test("goes on after a restart with what was never read", async () => {
    const trial = scriptedMemory();
    const chat = await trial.chat();
    await chat.say("One");
    trial.memory.turnEnded(await chat.row());
    // Disposing before the ten minutes are over stands for the shutdown. The reading that follows
    // must therefore come from `catchUp`, which has to find the unread conversation by itself.
    trial.memory.dispose();
    await trial.memory.catchUp();
    trial.clock.pass(10 * MINUTE);
    await settled();
    expect(trial.asked).toHaveLength(1);
    await trial.memory.catchUp();
    trial.clock.pass(10 * MINUTE);
    await settled();
    expect(trial.asked).toHaveLength(1);
  });

  test("leaves what a usage limit refused for the next time", async () => {
    const trial = scriptedMemory();
    const chat = await trial.chat();
    await chat.say("One");
    // A refused reading must not count as done: "One" is still unread once the limit is lifted.
    // The refusal isn't reported as an error either.
    Object.assign(trial.told, { limit: "Enough for today.", worthIt: false });
    expect(await learn(trial, chat)).toEqual([]);
    Object.assign(trial.told, { limit: null, worthIt: null });
    expect(await learn(trial, chat)).toEqual(["Person: One"]);
    expect(trial.errors).toEqual([]);
  });

  test.each(["conversation", "permission"])(
    "keeps nothing when the %s is gone before the model has answered",
    async (gone) => {
      // Holding the reply back opens a gap between request and answer, in which the conversation
      // or the permission can disappear.
      const reply = Promise.withResolvers<object[]>();
      const trial = scriptedMemory(() => reply.promise);
      const chat = await trial.chat();
      await chat.say("I play chess");
      expect(await learn(trial, chat)).toHaveLength(1);
      if (gone === "conversation") await trial.sessions.delete(chat.id);
      else trial.told.prefs.memory.generate = false;
      reply.resolve([chess]);
      await settled();
      expect([trial.repo.list("ada"), trial.errors]).toEqual([[], []]);
    },
  );
});

describe("a model's changes", () => {
  // Three different replies must all leave the same single entry. The last one shows that titles
  // are compared without regard to case, and that a fact already there isn't added twice.
  test.each([
    [
      "text around them does no harm",
      `Here:\n\`\`\`json\n${JSON.stringify({ ops: [chess] })}\n\`\`\``,
    ],
    ["an invalid one is left out", [{ ...chess, section: "pets" }, chess]],
    ["a second entry of the same title is merged", [chess, { ...chess, title: "CHESS" }]],
  ])("%s", async (_, reply) => {
    const { memory, repo } = scriptedMemory(() => reply);
    await memory.instruct("ada", "I play chess");
    expect(repo.list("ada").map(outline)).toEqual(["Chess: - Plays online"]);
  });

  test("an instruction about one entry rewrites that one alone", async () => {
    const ids: string[] = [];
    // The callback runs when the model is asked, after the loop below has filled `ids`. The reply
    // thus tries to create an entry and to rewrite both A and B, and all but the update of A must
    // be dropped.
    const { memory, repo } = scriptedMemory(() => [
      chess,
      ...ids.map((id) => ({ op: "update", id, details: "Rewritten" })),
    ]);
    for (const title of ["A", "B"]) {
      const texts = { title, summary: "", details: "- Old" };
      ids.push(repo.create("ada", { section: "topic", source: "chat", ...texts }).id);
    }
    await memory.instruct("ada", "Shorten it", { id: ids[0] });
    expect(repo.list("ada").map(outline)).toEqual(["A: - Rewritten", "B: - Old"]);
  });

  test("a conversation changes only what it may see", async () => {
    const { chat, repo, told, changed } = scriptedMemory();
    const { id } = repo.create("ada", {
      ...{ section: "project", title: "Plan", summary: "", details: "- Old" },
      ...{ projectId: "loft", source: "chat" },
    });
    // The entry belongs to project "loft" and the chat to "boat", so the tool answers as if the id
    // didn't exist.
    const { use } = await chat({ projectId: "boat" });
    const change = { op: "update", id, details: "New" };
    expect(await use("MemoryUpdate", change)).toBe(`There is no memory with id ${id}.`);
    const illness = { ...chess, details: "Is ill", private_topic: true };
    expect(await use("MemoryUpdate", illness)).toMatch(/don't allow remembering health/);
    expect([repo.list("ada").map(outline), changed]).toEqual([["Plan: - Old"], []]);
    told.prefs.memory.sensitive = true;
    expect(await use("MemoryUpdate", illness)).toMatch(/^Saved the memory "Chess"/);
    // The preference also governs reading: the entry saved a moment ago stays stored, but a search
    // no longer shows it.
    told.prefs.memory.sensitive = false;
    expect(await use("MemorySearch", { query: "chess" })).toBe('No memories match "chess".');
  });

  test("wait for each other, whatever becomes of the one before", async () => {
    const slow = Promise.withResolvers<object[]>();
    const { memory, repo } = scriptedMemory((material) =>
      material.includes("Slow") ? slow.promise : [chess],
    );
    const first = memory.instruct("ada", "Slow");
    const second = memory.instruct("ada", "Quick");
    await memory.instruct("ben", "Quick");
    // While the first instruction hangs, Ada's second one waits behind it, yet Ben's is finished:
    // the order holds per person, not for everyone.
    expect([repo.list("ada").length, repo.list("ben").length]).toEqual([0, 1]);
    slow.reject(new Error("It broke."));
    await expect(first).rejects.toThrow("It broke.");
    await expect(second).resolves.toHaveLength(1);
  });
});
