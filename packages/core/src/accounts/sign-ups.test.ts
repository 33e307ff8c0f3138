/*
 * Runs sign-ups and invites together with the real account service on an in-memory database, so
 * that an account can be followed from the request to its session. The clock, the policy and the
 * log are plain variables shared by both services; since the clock and the policy are read through
 * functions, a test changes them midway by assigning. Ada is inserted before each test: she
 * creates the invites and is the first in each list of accounts.
 */
import type { SignupPolicy } from "@velmora/protocol/settings";
import { beforeEach, expect, test } from "vitest";
import type { AuditDraft } from "../audit/audit-draft.ts";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { AccountService } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { SignUps } from "./sign-ups.ts";
import { hashToken } from "./token.ts";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

let database: Database;
let now: number;
let policy: SignupPolicy;
let log: AuditDraft[];
let accounts: AccountService;
let signUps: SignUps;
let admin: string;

beforeEach(() => {
  database = openDatabase(":memory:");
  now = 1_000 * DAY;
  policy = "invite";
  log = [];
  // One draft or a list of them may come in; wrapping and flattening turns both into a list.
  const record = (_who: unknown, drafts: AuditDraft | readonly AuditDraft[]) => {
    log.push(...[drafts].flat());
  };
  accounts = new AccountService({ database, record, now: () => now });
  signUps = new SignUps({ database, accounts, policy: () => policy, record, now: () => now });
  const ada = { username: "ada", name: "Ada", role: "admin", passwordHash: "" } as const;
  admin = accounts.insertUser(ada).id;
});

const from = (ip: string): ClientInfo => ({ clientKind: "web", ip });
const bob = { username: "bob", name: "Bob", password: "long enough" };
const accept = (invite: string, person = bob) =>
  signUps.acceptInvite({ ...person, invite }, from("10.0.0.1"));

test("a code, however it is typed, makes one account with its role", async () => {
  const { code, invite } = signUps.createInvite("admin", admin);
  // The alphabet leaves out I, L, O and U, so a typed "o" can only mean 0 and an "l" only 1.
  expect(code).toMatch(/^([0-9A-HJKMNP-TV-Z]{4}-){3}[0-9A-HJKMNP-TV-Z]{4}$/);
  expect(JSON.stringify(database.all("SELECT * FROM invites"))).not.toContain(
    code.replaceAll("-", ""),
  );
  const typed = code.toLowerCase().replaceAll("-", " – ").replaceAll("0", "o").replaceAll("1", "l");
  signUps.checkInvite(typed, from("10.0.0.1"));
  // A taken username must not cost the invite: inserting the user fails before the invite is
  // marked as used, so the tries below still find it open.
  await expect(accept(typed, { ...bob, username: "ada" })).rejects.toThrow("“ada” is taken");

  // Both calls pass the first check and then hash their passwords. The second lookup, inside the
  // transaction, is what lets only one of them through.
  const both = [accept(typed), accept(code, { ...bob, username: "eve" })];
  const results = await Promise.allSettled(both);
  const made = results.flatMap((result) => (result.status === "fulfilled" ? [result.value] : []));
  expect(made).toHaveLength(1);
  expect(made[0]?.user.role).toBe("admin");
  expect(accounts.authenticate(made[0]?.token ?? "")?.fromNetwork).toBe(true);
  expect(accounts.list()).toHaveLength(2);
  expect(signUps.listInvites()).toEqual([
    { ...invite, hint: code.slice(-4), usedAt: now, usedBy: made[0]?.user.id },
  ]);
});

test("used, expired and revoked invites are closed; only unused ones are forgotten", async () => {
  const used = signUps.createInvite("user", admin);
  await accept(used.code);
  const expired = signUps.createInvite("user", admin);
  // An invite is still open at the very moment it expires, hence the extra millisecond.
  now += 7 * DAY + 1;
  const revoked = signUps.createInvite("user", admin);
  signUps.revokeInvite(revoked.invite.id);
  for (const { code } of [used, expired, revoked]) {
    expect(() => signUps.checkInvite(code, from("10.0.0.1"))).toThrow("already used or expired");
  }
  accounts.prune();
  // Revoking has already deleted its row. Of the other two, both past their seven days, pruning
  // keeps the one that was used, as a record of who came in by it.
  expect(signUps.listInvites().map(({ id }) => id)).toEqual([used.invite.id]);
});

test("an invite from before there were codes opens with its link's token", () => {
  const { invite } = signUps.createInvite("user", admin);
  // Puts the hash of a free-form token where the code's hash was. Input that can't be read as a
  // code is hashed just as it was entered, so it still matches.
  database.run("UPDATE invites SET token_hash = ?", hashToken("an-older-link"));
  signUps.checkInvite("an-older-link", from("10.0.0.1"));
  expect(signUps.listInvites()).toEqual([invite]);
});

test("eight wrong codes close every invite to their address for a while", () => {
  const { code } = signUps.createInvite("user", admin);
  const wrong = () => signUps.checkInvite("WRONG", from("10.0.0.1"));
  for (let count = 0; count < 8; count++) expect(wrong).toThrow("This invite code is wrong");
  expect(wrong).toThrow("Too many attempts");
  // The block is asked about before the code is looked up, so the right code doesn't help either.
  expect(() => signUps.checkInvite(code, from("10.0.0.1"))).toThrow("Too many attempts");
  expect(log.at(-1)?.summary).toBe("Invite codes blocked after repeated failures");
  signUps.checkInvite(code, from("10.0.0.2"));
  now += 15 * MINUTE;
  signUps.checkInvite(code, from("10.0.0.1"));
});

test("signing up waits for approval, where it is open at all", async () => {
  await expect(signUps.signup(bob, from("10.0.0.1"))).rejects.toThrow("Sign-up is by invitation.");
  policy = "open";
  await signUps.signup(bob, from("10.0.0.1"));
  expect(accounts.list()).toMatchObject([
    { username: "ada" },
    { username: "bob", role: "pending" },
  ]);
  // Sign-ups from one address are queued and hash one password at a time, so these four are still
  // under way when Bob's login starts.
  const others = ["cy", "di", "ed", "flo"].map((username) =>
    signUps.signup({ ...bob, username }, from("10.0.0.1")),
  );
  await expect(accounts.login(bob, from("10.0.0.1"))).rejects.toMatchObject({ code: "pending" });
  // However many ask, others can sign in meanwhile.
  expect(accounts.list().length).toBeLessThan(5);
  await Promise.all(others);
});

test("one network can't fill the list of those who wait", async () => {
  policy = "open";
  // The addresses differ only in their last part and count as one network, so ten of the twelve
  // are taken and two refused.
  const ask = (place: number) =>
    signUps.signup({ ...bob, username: `robot${place}` }, from(`2001:db8:1:2::${place}`));
  const answers = await Promise.allSettled(Array.from({ length: 12 }, (_, place) => ask(place)));
  expect(answers.filter(({ status }) => status === "rejected")).toHaveLength(2);
  // A different network has a count of its own, so Bob gets through while the first one is full.
  await signUps.signup(bob, from("2001:db8:1:3::1"));
  now += DAY;
  await ask(12);
});
