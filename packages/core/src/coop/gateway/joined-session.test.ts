/*
 * Plays co-op sessions through from both ends, with Ada as host and Bob as guest. Each test sets
 * up a shared session, acts through the calls a window would make, and compares what the two sides
 * then hold. Live events arrive on their own time, so the tests wait for them or for the host's
 * chat to settle before they read a snapshot. Each ends by checking that neither side collected an
 * error.
 */
import { expect, test } from "vitest";
import { programConnector } from "../../connectors/trial-connectors.ts";
import { textsOf, trialShared, until, words } from "./trial-joined.ts";

test("a guest joins by a link, sees the history and live answers, writes, and leaves with a copy", async () => {
  const { bob, ada, hosted, host, invite, knock, admit, guest } = await trialShared();
  const id = await knock();
  // Knocking again while still waiting gives the same id, so the list below holds a single entry.
  expect(await knock()).toBe(id);
  expect(await bob.call("sessions.list", {})).toMatchObject([
    { id, mode: "chat", coop: { role: "editor", hostName: "Ada", mirror: true } },
  ]);
  const early = bob.call("chat.send", { sessionId: id, parts: words("Let me in!") });
  await expect(early).rejects.toMatchObject({
    message: "Waiting for Ada to let you in.",
    data: { code: "forbidden" },
  });
  // Before being let in, a guest can open the session but finds it empty, while writing is refused
  // outright.
  expect((await bob.call("sessions.subscribe", { id })).messages).toEqual([]);

  // Listening starts before the admission, or the resync that it sets off could be missed.
  const events = bob.hear("session.event");
  await admit();
  // The snapshot is worth reading only after the resync, because the earlier one was taken before
  // Bob was let in.
  await until(() => expect(events.map(({ event }) => event.type)).toContain("resync"));
  const snapshot = await bob.call("sessions.subscribe", { id });
  expect(textsOf(snapshot.messages)).toEqual(["Hello, model.", "From Ada’s model."]);

  await bob.call("chat.send", { sessionId: id, parts: words("And hello from me.") });
  await until(() => expect(events.some(({ event }) => event.type === "done")).toBe(true));
  expect(events.filter(({ event }) => event.type === "delta")).not.toEqual([]);
  // Bob's windows hear of the session under his own id for it, not under the host's.
  expect(new Set(events.map(({ sessionId }) => sessionId))).toEqual(new Set([id]));
  await host.services.chat.settle(hosted);
  const { messages } = await ada.call("sessions.subscribe", { id: hosted });
  // The first two messages were there before Bob wrote, so the slice leaves his message, at index
  // 2, and the answer to it.
  expect(textsOf(messages).slice(2)).toEqual(["And hello from me.", "From Ada’s model."]);
  expect(messages[2]?.author).toMatch(/^peer:/);

  const removed = bob.hear("sessions.removed");
  await bob.call("coop.leave", { sessionId: id });
  expect(removed).toEqual([{ id }]);
  const [copy, ...others] = await bob.call("sessions.list", {});
  expect(others).toEqual([]);
  expect(copy?.title).toMatch(/\(co-op\)$/);
  const kept = await bob.call("sessions.subscribe", { id: copy?.id ?? "" });
  expect(textsOf(kept.messages)).toEqual(textsOf(messages));
  // Bob's leaving may reach the host after his own call has returned, hence the wait for a single
  // participant.
  await until(async () => {
    const state = await ada.call("coop.state", { sessionId: hosted });
    expect(state?.participants).toHaveLength(1);
  });
  expect(invite).toContain("#v1.");
  expect([...host.errors, ...guest.errors]).toEqual([]);
});

test.each(["guests", "host"] as const)(
  "after the link of the %s broke, nothing is missing",
  async (who) => {
    const { bob, ada, hosted, host, join, relay, guest } = await trialShared();
    const id = await join();
    await bob.call("sessions.subscribe", { id });
    const events = bob.hear("session.event");
    // Keeps just the two kinds of event that mark a gap, in the order they came. A gap should read
    // as away, no longer away, and resync last.
    const told = () =>
      events
        .map(({ event }) => event)
        .filter(({ type }) => type === "host_away" || type === "resync");
    relay.drop(who);
    // Sent right after the break, so Bob may miss it as a live event and has to find it in the
    // snapshot that he loads after the resync.
    await ada.call("chat.send", { sessionId: hosted, parts: words("Are you there?") });
    await host.services.chat.settle(hosted);
    await until(() => expect(told().at(-1)).toEqual({ type: "resync" }));
    expect(told()).toContainEqual({ type: "host_away", away: true });
    const { messages, session } = await bob.call("sessions.subscribe", { id });
    expect(textsOf(messages)).toContain("Are you there?");
    expect(session.coop).toMatchObject({ participants: 2 });
    // Emptied in place, since new events are still added to this same array. Otherwise a `done`
    // from the earlier turn could satisfy the wait below.
    events.length = 0;
    await bob.call("chat.send", { sessionId: id, parts: words("Back again.") });
    await until(() => expect(events.map(({ event }) => event.type)).toContain("done"));
    expect([...host.errors, ...guest.errors]).toEqual([]);
  },
);

/**
 * Pins the form of the name that the host gives to a guest's model: sixteen characters after
 * `peer-`, then the model's name on the guest's side.
 */
const peerModel = expect.stringMatching(/^peer-.{16}\/local\/scripted$/);

test("a guest’s own model answers them, by their choice alone, and fails when its link breaks", async () => {
  const { bob, ada, hosted, host, guest, join, relay } = await trialShared({
    guests: [
      { match: { last: "slowly" }, reply: [{ text: "Well" }, { fault: "silence" }] },
      { reply: [{ text: "From Bob’s model." }] },
    ],
  });
  const id = await join();
  // Sends as Bob but returns the last message as Ada's side has it, so the checks are about the
  // host's record.
  const answerTo = async (text: string, answerWith?: string) => {
    await bob.call("chat.send", { sessionId: id, parts: words(text), answerWith });
    await host.services.chat.settle(hosted);
    return (await ada.call("sessions.subscribe", { id: hosted })).messages.at(-1);
  };
  const own = { sessionId: id, models: "own", model: "local/scripted" } as const;

  // Naming a model with the message holds for that message alone: the next one is answered by
  // Ada's model again, until `coop.models` makes the choice last.
  const named = await answerTo("Just this once.", "own:local/scripted");
  expect(named).toMatchObject({ model: peerModel, parts: words("From Bob’s model.") });
  expect(await answerTo("And now?")).toMatchObject({ parts: words("From Ada’s model.") });
  const state = await bob.call("coop.models", own);
  expect(state.participants.at(-1)).toMatchObject({ models: "own", model: "local/scripted" });
  expect(await answerTo("Who are you?")).toMatchObject({ model: peerModel });
  const used = await guest.services.database.all("SELECT session_id AS id FROM usage_events");
  // Two of the three answers so far came from Bob's model, and his computer books just those two,
  // under his id for the session.
  expect(used).toEqual([{ id }, { id }]);

  await bob.call("sessions.subscribe", { id });
  const events = bob.hear("session.event");
  const answer = answerTo("Speak slowly.");
  // The break has to fall in the middle of the answer. Once a delta is there, "Well" has been sent
  // and the model has gone silent, so the partial text must survive beside the error.
  await until(() => expect(events.map(({ event }) => event.type)).toContain("delta"));
  relay.drop("host");
  expect(await answer).toMatchObject({
    parts: words("Well"),
    error: { code: "peer_offline", message: expect.stringMatching(/^Bob’s own model \(/) },
  });
  expect([...host.errors, ...guest.errors]).toEqual([]);
});

test("a guest’s connector runs for their turns, each call as they allowed it", async () => {
  const { bob, ada, hosted, host, guest, join } = await trialShared({
    hosts: [
      {
        match: { last: "Use it" },
        // The tool's name on the host has eight characters that the test can't know beforehand, so
        // the scripted model picks it out of the request it was given.
        reply: ({ body }) => [
          {
            call: /coop_.{8}__mcp__tools__say/.exec(JSON.stringify(body))?.[0] ?? "",
            args: { text: "Hi." },
          },
        ],
      },
      { reply: [{ text: "Done." }] },
    ],
  });
  await guest.services.settings.set("global", ["mcpServers"], { tools: programConnector() });
  const id = await join();
  const questions = bob.hear("sessions.changed");
  await bob.call("coop.lend", { sessionId: id, lend: true });
  // A program that takes long to start lends nothing yet.
  const { connectors } = guest.services;
  await until(async () => expect(await connectors.tools([])).not.toEqual([]));

  // The same request is made twice, allowed first and denied second, and the results below are
  // expected in that order.
  for (const behavior of ["allow", "deny"] as const) {
    await bob.call("chat.send", { sessionId: id, parts: words("Use it") });
    await until(() => expect(questions.at(-1)?.coop?.waitingOnYou).toBe(true));
    const { pending } = await bob.call("sessions.subscribe", { id });
    const answer = { sessionId: id, interactionId: pending?.id ?? "", answer: { behavior } };
    await bob.call("chat.respond", answer);
    await host.services.chat.settle(hosted);
  }
  const { messages } = await ada.call("sessions.subscribe", { id: hosted });
  const results = messages.flatMap(({ parts }) =>
    parts.filter(({ type }) => type === "tool_result"),
  );
  expect(results).toMatchObject([
    { content: words("Hi.") },
    { isError: true, content: [{ text: expect.stringContaining("declined") }] },
  ]);
  expect([...host.errors, ...guest.errors]).toEqual([]);
});
