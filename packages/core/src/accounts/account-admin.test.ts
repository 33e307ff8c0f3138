/*
 * Runs AccountAdmin against a real AccountService, SecretStore and in-memory database, all built
 * anew before each test. Ada starts out as the one admin; other people are added with `account`,
 * or with `admin.create` where a password matters. Effects are read back through the services or,
 * for secrets, straight from the table.
 */
import { beforeEach, expect, test } from "vitest";
import { SecretStore } from "../secrets/secret-store.ts";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { AccountAdmin } from "./account-admin.ts";
import { AccountService } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { SignUps } from "./sign-ups.ts";

const web: ClientInfo = { clientKind: "web", ip: "10.0.0.1" };
/**
 * Leaves the text as it is, since the tests look at which secrets remain and not at how they are
 * stored.
 */
const plain = { encrypt: async (text: string) => text, decrypt: async (text: string) => text };

let database: Database;
let secrets: SecretStore;
let accounts: AccountService;
let admin: AccountAdmin;
let ada: string;

beforeEach(() => {
  database = openDatabase(":memory:");
  secrets = new SecretStore(database, plain);
  accounts = new AccountService({ database });
  admin = new AccountAdmin({ database, accounts, secrets });
  ada = account("ada", "admin");
});

/**
 * The empty hash means an account without a password, which also spares these tests the hashing.
 */
const account = (username: string, role: "admin" | "user") =>
  accounts.insertUser({ username, name: username, role, passwordHash: "" }).id;

test("an admin's open invites end with what they were allowed", () => {
  const signUps = new SignUps({ database, accounts, policy: () => "invite" });
  const ends = [
    (id: string) => admin.remove(id),
    (id: string) => admin.adminUpdate(id, { role: "user" }),
    (id: string) => admin.adminUpdate(id, { disabled: true }),
  ];
  // Each way of ending needs an admin of its own, because the one before was removed, demoted or
  // disabled. Ada stays an admin throughout, so the check for the last one lets them pass.
  for (const [place, end] of ends.entries()) {
    const eve = account(`eve${place}`, "admin");
    signUps.createInvite("admin", eve);
    end(eve);
    expect(signUps.listInvites()).toEqual([]);
  }
});

test("one active admin always remains", () => {
  const eve = account("eve", "admin");
  // Eve keeps the admin role while disabled, so this shows that a disabled admin doesn't count as
  // a remaining one.
  admin.adminUpdate(eve, { disabled: true });
  const changes = [
    () => admin.adminUpdate(ada, { role: "user" }),
    () => admin.adminUpdate(ada, { disabled: true }),
    () => admin.remove(ada),
  ];
  for (const change of changes) expect(change).toThrow("This is the only admin.");
  // Naming the role that she has already is no demotion, so the check isn't run.
  expect(admin.adminUpdate(ada, { role: "admin", name: "Ada" }).name).toBe("Ada");

  admin.adminUpdate(eve, { disabled: false });
  expect(admin.adminUpdate(ada, { role: "user" }).role).toBe("user");
});

test("a temporary password works until the person chooses their own", async () => {
  const bob = { username: "bob", name: "Bob", role: "user" } as const;
  const { user, temporaryPassword } = await admin.create(bob);
  expect(temporaryPassword).toMatch(/^[A-Za-z0-9]{5}-[A-Za-z0-9]{5}-[A-Za-z0-9]{4}$/);
  const login = (password: string) => accounts.login({ username: "bob", password }, web);
  const signIn = accounts.authenticate((await login(temporaryPassword)).token);
  expect(signIn?.user.mustChangePassword).toBe(true);
  // changePassword needs the id of a live sign-in, which is also the one that it keeps.
  const mine = signIn?.sessionId ?? "";
  await accounts.changePassword(user.id, temporaryPassword, "own password", mine);
  expect((await login("own password")).user.mustChangePassword).toBe(false);

  const next = await admin.resetPassword(user.id);
  // The reset ends even the sign-in that the person's own change of password had kept.
  expect(accounts.listSessions(user.id, null)).toEqual([]);
  await expect(login("own password")).rejects.toThrow("Wrong username or password.");
  expect((await login(next)).user.mustChangePassword).toBe(true);
});

test("a reset ends also what was begun with the old password", async () => {
  const { user, temporaryPassword } = await admin.create({
    username: "bob",
    name: "",
    role: "user",
  });
  const { token } = accounts.startSession(user.id, web);
  const stranger = accounts.authenticate(token)?.sessionId ?? "";
  // Not awaited on purpose: the two calls below must begin while the new hash is still being made.
  // Both were given the password that was right at that moment, and have to notice afterwards that
  // the stored hash is another.
  const reset = admin.resetPassword(user.id);
  const begun = [
    accounts.changePassword(user.id, temporaryPassword, "a stranger's", stranger),
    accounts.login({ username: "bob", password: temporaryPassword }, web),
  ];
  const outcomes = await Promise.allSettled(begun);
  expect(outcomes.map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect((await accounts.login({ username: "bob", password: await reset }, web)).user).toEqual(
    accounts.get(user.id),
  );
  // Just the sign-in with the new password is left: the stranger's was ended, and the refused
  // login made none.
  expect(accounts.listSessions(user.id, null)).toHaveLength(1);
});

test("limits of a person's own are kept only when they say something", () => {
  const bob = account("bob", "user");
  // Null is a limit that was set, unlike undefined or false, so it has to survive being stored.
  const limits = { tokensPerDay: null };
  expect(admin.adminUpdate(bob, { limits }).limits).toEqual(limits);
  expect(admin.adminUpdate(bob, { name: "Bob" }).limits).toEqual(limits);
  // With nothing but a false in it, the whole set is dropped, and the earlier `tokensPerDay` goes
  // with it.
  expect(admin.adminUpdate(bob, { limits: { exempt: false } }).limits).toBeUndefined();
});

test("disabled and pending people lose their sign-ins, and deleted ones their secrets", async () => {
  const bob = account("bob", "user");
  for (const patch of [{ disabled: true }, { role: "pending" }] as const) {
    // startSession doesn't look at the account's state, so in the second round it works for bob
    // although he is still disabled.
    accounts.startSession(bob, web);
    admin.adminUpdate(bob, patch);
    expect(accounts.listSessions(bob, null)).toEqual([]);
  }

  // These belong to ada or to nobody. `coop-device-key` differs from one of bob's just by the
  // missing user id at its end.
  const kept = ["provider-x", "coop-device-key", `github-user-${ada}`, `ssh-user-${ada}-1`];
  const gone = [`github-user-${bob}`, `coop-device-key-${bob}`, `mcp-oauth-user-${bob}-files`];
  for (const id of [...kept, ...gone]) {
    await secrets.set({ id, label: id, kind: "token", value: "a secret value" });
  }
  accounts.startSession(bob, web);
  admin.remove(bob);
  const left = database.all<{ id: string }>("SELECT id FROM secrets ORDER BY rowid");
  expect(left.map(({ id }) => id)).toEqual(kept);
  expect(accounts.list().map(({ username }) => username)).toEqual(["ada"]);
  expect(() => admin.remove(bob)).toThrow("No such user.");
});
