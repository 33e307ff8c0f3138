/*
 * Plays both sides of a sign-in that works by polling: the client that starts and polls, and Ada,
 * who approves or denies. The account service is real and runs on an in-memory database, so an
 * approved poll can be checked by the session it made. The clock moves only when a test moves it,
 * which lets requests expire and limits run out without waiting.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openDatabase } from "../store/open-database.ts";
import { AccountService } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { TerminalSignIns } from "./terminal-sign-ins.ts";

const MINUTE = 60_000;
const laptop = { deviceName: "Laptop", platform: "linux" };
const from = (ip: string, clientKind: ClientInfo["clientKind"] = "web"): ClientInfo => ({
  clientKind,
  ip,
});

let now: number;
let accounts: AccountService;
let signIns: TerminalSignIns;
let ada: { user: { id: string; username: string }; sessionId: string };
const kinds: string[] = [];
const paired = vi.fn();

beforeEach(() => {
  now = 1_000_000;
  // The array is emptied, not replaced, because it is one constant for all tests and the recorder
  // below pushes into it.
  kinds.length = 0;
  paired.mockReset();
  accounts = new AccountService({
    database: openDatabase(":memory:"),
    now: () => now,
    record: (_who, drafts) => kinds.push(...[drafts].flat().map(({ kind }) => kind)),
  });
  signIns = new TerminalSignIns({ accounts, now: () => now });
  const user = { username: "ada", name: "Ada", role: "admin", passwordHash: "" } as const;
  // Ada needs a real session: a poll hands out a sign-in only while the session that approved it
  // still exists.
  const { token } = accounts.startSession(accounts.insertUser(user).id, from("10.0.0.1"));
  const signIn = accounts.authenticate(token);
  if (!signIn) throw new Error("Ada isn't signed in.");
  ada = signIn;
});

const start = (ip = "10.0.0.9") => signIns.start(laptop, from(ip, "cli"), "https://host/app/");
/**
 * Polls come as "web" unless a test says otherwise, which shows that the session made for a
 * terminal is a "cli" one all the same.
 */
const poll = (pollToken: string, kind: ClientInfo["clientKind"] = "web") =>
  signIns.poll(pollToken, from("10.0.0.9", kind), paired);
const decide = (code: string, approve = true) =>
  signIns.decide(code, approve, ada, from("10.0.0.1"));

test("a terminal is signed in once, after the person approved its code", () => {
  const { code, pollToken, ...request } = start();
  expect(request).toEqual({
    verifyUrl: "https://host/app/#/link",
    verifyUrlComplete: `https://host/app/#/link?code=${code}`,
    expiresAt: now + 10 * MINUTE,
    interval: 2,
  });
  expect(poll(pollToken)).toEqual({ state: "pending" });
  // The code may be typed in lower case, with a space for the dash and with letters that look like
  // 0 and 1.
  const typed = code.toLowerCase().replace("-", " ").replaceAll("0", "o").replaceAll("1", "i");
  const shown = signIns.describe(typed, ada, from("10.0.0.1"));
  expect(shown).toMatchObject({ ...laptop, code, ip: "10.0.0.9" });

  decide(typed);
  // The first answer stands; a second one is refused even if it says the opposite.
  expect(() => decide(code, false)).toThrow("This sign-in request was already answered.");
  const answer = poll(pollToken);
  if (answer.state !== "approved") throw new Error(`The poll answered ${answer.state}.`);
  expect(accounts.authenticate(answer.token)).toMatchObject({
    user: { id: ada.user.id },
    clientKind: "cli",
    fromNetwork: true,
  });
  // The approved poll removed the request, so the same token can't make a second session.
  expect(poll(pollToken)).toEqual({ state: "expired" });
  expect(paired).not.toHaveBeenCalled();
  expect(kinds).toEqual(["signin.terminal_approved", "signin.success"]);
});

test("a denied, an expired and an unknown request sign nobody in", () => {
  const denied = start();
  decide(denied.code, false);
  const late = start();
  expect(poll(denied.pollToken)).toEqual({ state: "denied" });
  now += 10 * MINUTE;
  // The denial was told once and its request removed, so this token now looks like one that was
  // never known. The late request ends exactly at its tenth minute.
  for (const token of [denied.pollToken, late.pollToken, "never handed out"]) {
    expect(poll(token)).toEqual({ state: "expired" });
  }
  expect(() => decide(late.code)).toThrow("No terminal is waiting with this code.");
});

test("a phone redeems the latest QR code, within five minutes", () => {
  const show = () => signIns.startApproved(ada, from("10.0.0.1"), ["http://host"]);
  const [first, second] = [show(), show()];
  expect(second).toMatchObject({ addresses: ["http://host"], expiresAt: now + 5 * MINUTE });
  expect(poll(first.pollToken, "mobile").state).toBe("expired");
  expect(poll(second.pollToken, "mobile").state).toBe("approved");
  expect(paired).toHaveBeenCalledExactlyOnceWith(ada.user.id);
  const kinds = accounts.listSessions(ada.user.id, null).map(({ clientKind }) => clientKind);
  // The web session is Ada's own from the setup; the phone keeps its kind and doesn't become a
  // "cli".
  expect(kinds.sort()).toEqual(["mobile", "web"]);

  // Two codes were shown above, and eight more make the ten allowed in 15 minutes. The redeemed
  // one still counts.
  for (let count = 2; count < 10; count++) show();
  expect(show).toThrow("Too many codes were shown.");
});

test("nobody who was signed out gets back in with what they approved before", () => {
  const terminal = start();
  decide(terminal.code);
  const phone = signIns.startApproved(ada, from("10.0.0.1"), []);
  // Both requests are approved and unexpired at this point, so only the check of Ada's session
  // turns the polls away.
  accounts.revokeAll(ada.user.id);
  for (const { pollToken } of [terminal, phone]) {
    expect(poll(pollToken)).toEqual({ state: "expired" });
  }
  expect(accounts.listSessions(ada.user.id, null)).toEqual([]);
});

test("an address has few open requests, and a limited number altogether", () => {
  const refused = "Too many sign-in requests from this address.";
  const opened = Array.from({ length: 5 }, () => start());
  expect(() => start()).toThrow(refused);
  start("10.0.0.8");
  // Only undecided requests take up one of the five places. Answering these makes room, and the
  // next 15 bring the starts to 20.
  for (const { code } of opened) decide(code);
  for (let count = 5; count < 20; count++) decide(start().code);
  // Nothing is undecided any more, so this refusal comes from the number of starts alone.
  expect(() => start()).toThrow(refused);
  now += 15 * MINUTE;
  start();
});

test("wrong codes block the person everywhere and everybody at their address", () => {
  // Bob needs no account, as describing a request uses his id only to count wrong codes.
  const bob = { user: { id: "bob", username: "bob" }, sessionId: "" };
  const { code } = start();
  const describe = (typed: string, person: typeof ada, ip: string) => () =>
    signIns.describe(typed, person, from(ip));
  // Each wrong code counts twice, under Ada's id and under her address. That blocks Ada elsewhere
  // and Bob at her address, but not Bob at another one.
  for (let count = 0; count < 8; count++) {
    expect(describe("wrong", ada, "10.0.0.1")).toThrow("No terminal is waiting");
  }
  expect(describe(code, ada, "10.0.0.2")).toThrow("Too many wrong codes.");
  expect(describe(code, bob, "10.0.0.1")).toThrow("Too many wrong codes.");
  expect(describe(code, bob, "10.0.0.2")().deviceName).toBe("Laptop");
});
