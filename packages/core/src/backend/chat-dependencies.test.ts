/*
 * Checks that an event of a session goes two ways: to connections that subscribe to the session,
 * and to `coopHost`, whether anyone here follows or not.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { expect, test } from "vitest";
import { trialSessions } from "./chat/trial-sessions.ts";
import { chatDependencies } from "./chat-dependencies.ts";

test("what happens in a session reaches those who follow it, also on other computers", async () => {
  const { services, session, heard } = await trialSessions();
  const forwarded: unknown[] = [];
  services.coopHost.forward = (...event) => void forwarded.push(event);
  const { sessionEvent } = chatDependencies(services);
  const { id } = await session();
  const event: RunEvent = { type: "queued", ahead: 2 };
  sessionEvent(id, 1, event);
  // Nobody has subscribed yet, so nothing is heard here, though the event was already forwarded
  // with number 1.
  expect(heard()).toEqual([]);
  for (const { subscriptions } of services.connections) subscriptions.add(id);
  sessionEvent(id, 2, event);
  expect(heard()).toEqual(["session.event"]);
  expect(forwarded).toEqual([
    [id, 1, event],
    [id, 2, event],
  ]);
});
