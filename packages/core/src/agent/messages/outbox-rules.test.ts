/*
 * Checks the rules that pick, from the messages waiting in a shared session, those that a turn
 * takes and those that a person may handle. Picked items are reduced to their ids in one string,
 * so an expectation covers both choice and order.
 */
import type { OutboxMessage } from "@velmora/protocol/domain";
import { expect, test } from "vitest";
import { beforeCommand, keptOnStop, mayHandle, nextTurn, takenByTurn } from "./outbox-rules.ts";

const HOST = "account:host";
const item = (id: string, author?: string, joinTurn?: true): OutboxMessage => ({
  id,
  parts: [{ type: "text", text: id }],
  ...(author && { author }),
  ...(joinTurn && { joinTurn }),
});
const ids = (items: readonly OutboxMessage[]) => items.map(({ id }) => id).join(" ");

const waiting = [item("host"), item("ann", "ann"), item("joins", "bob", true), item("ann2", "ann")];

test("a turn takes its actor's messages and those that join it, up to a slash command", () => {
  expect(ids(takenByTurn(waiting, "ann", HOST))).toBe("ann joins ann2");
  expect(ids(takenByTurn(waiting, HOST, HOST))).toBe("host joins");
  // The command of somebody else holds nobody up.
  const commands = [item("/review", "ann"), item("host"), item(" /plan"), item("more")];
  // Writers are sorted out before the cut: ann's "/review" is gone by then, and " /plan", whose
  // leading space is trimmed, holds back "more".
  expect(ids(takenByTurn(commands, HOST, HOST))).toBe("host");
  expect(ids(beforeCommand([item("a"), item("b /c"), item("/d"), item("e")]))).toBe("a b /c");
});

test("the next turn is that of the longest waiting writer, with all that they wrote", () => {
  expect(ids(nextTurn(waiting.slice(1), HOST))).toBe("ann ann2");
  // "old" names no author and "new" names HOST, yet both resolve to the same writer, so ann's
  // message between them is skipped.
  expect(ids(nextTurn([item("old"), item("ann", "ann"), item("new", HOST)], HOST))).toBe("old new");
  expect(nextTurn([], HOST)).toEqual([]);
});

test("people handle their own messages, and the host everybody's", () => {
  expect(ids(keptOnStop(waiting, "ann", HOST))).toBe("host joins");
  const editor = { id: "ann", role: "editor" as const };
  expect(waiting.map((one) => mayHandle(one, editor, HOST))).toEqual([false, true, false, true]);
  expect(mayHandle(item("bob", "bob"), { id: HOST, role: "host" }, HOST)).toBe(true);
});
