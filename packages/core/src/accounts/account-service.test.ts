/*
 * Tests AccountService on an in-memory database with a clock that stands still until a test moves
 * `now`. What the service reports for the activity log is collected in `log`. Many tests start
 * several tries without awaiting them, because the order in which overlapping tries are handled is
 * what they check; `outcome` turns each into a plain word for comparing.
 */
import { beforeEach, expect, test } from "vitest";
import type { AuditActor, AuditDraft } from "../audit/audit-draft.ts";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { AccountService } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { usernameFrom } from "./username-from.ts";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

let database: Database;
let now: number;
let log: { who: AuditActor; draft: AuditDraft }[];
let accounts: AccountService;

beforeEach(() => {
  database = openDatabase(":memory:");
  now = 1_000 * DAY;
  log = [];
  accounts = startService();
});

/**
 * Calling this again gives a service with the same database, clock and log but empty memory, as
 * after a restart.
 */
const startService = () =>
  new AccountService({
    database,
    record: (who, drafts) => {
      // The service may hand over one draft or a list; wrapping and flattening treats both alike.
      for (const draft of [drafts].flat()) log.push({ who, draft });
    },
    now: () => now,
  });

/**
 * Without an address the sign-in is stored with an empty `ip`, which is how the service tells its
 * own computer from the network.
 */
const here: ClientInfo = { clientKind: "desktop" };
const from = (ip: string): ClientInfo => ({ clientKind: "web", ip, userAgent: "Browser" });
const setUp = () =>
  accounts.setup({ username: "ada", name: "Ada", password: "right password" }, here);
const login = (password: string, client = from("10.0.0.1"), username = "ada") =>
  accounts.login({ username, password }, client);
/**
 * Never rejects, so Promise.all can gather refused tries as well: "in" for success, otherwise the
 * error's code.
 */
const outcome = (attempt: Promise<unknown>) =>
  attempt.then(
    () => "in",
    (error) => error.code,
  );
const summaries = () => log.map(({ draft }) => draft.summary);

test("the first account is an admin, owns what had no owner, and stays the only first one", async () => {
  database.exec(`
    INSERT INTO projects (id, name, created_at, updated_at) VALUES ('p', 'Old', 1, 1)`);
  expect(accounts.setupRequired()).toBe(true);
  // Both pass the first check while no account exists, then hash. The second check, inside the
  // transaction, refuses whichever comes later.
  const setups = [setUp(), setUp()];
  // Either of the two may win, hence the sorting.
  expect((await Promise.all(setups.map(outcome))).sort()).toEqual(["in", "setup_done"]);
  // Takes the one that succeeded, whichever it was.
  const { token, user } = await Promise.any(setups);
  expect(user).toMatchObject({ username: "ada", role: "admin", hasPassword: true });
  expect(accounts.authenticate(token)).toEqual({
    user: accounts.get(user.id),
    sessionId: accounts.listSessions(user.id, null)[0]?.id,
    fromNetwork: false,
    clientKind: "desktop",
  });
  expect(database.get("SELECT user_id AS owner FROM projects")).toEqual({ owner: user.id });
  expect(summaries()).toEqual(["ada created the first account, an admin", "ada signed in"]);
});

test("twenty wrong passwords at once: eight are looked at, twelve refused", async () => {
  await setUp();
  // All share one network and so run one after another. The first eight reach the password check
  // and fail; the other twelve find the name blocked.
  const tries = Array.from({ length: 20 }, () => outcome(login("wrong")));
  const codes = await Promise.all(tries);
  expect(codes.filter((code) => code === "invalid_credentials")).toHaveLength(8);
  expect(codes.filter((code) => code === "rate_limited")).toHaveLength(12);
  // Twelve refusals leave a single entry, so a flood can't fill the log.
  expect(summaries().filter((summary) => summary.includes("blocked"))).toHaveLength(1);

  // The block holds for the pair of username and network: the right password doesn't help from
  // here, but does from another address.
  expect(await outcome(login("right password"))).toBe("rate_limited");
  expect(await outcome(login("right password", from("10.0.0.2")))).toBe("in");
  now += 15 * MINUTE;
  expect(await outcome(login("right password"))).toBe("in");
});

test("the addresses of one IPv6 network count as one, and many tries don't queue up", async () => {
  await setUp();
  // Thirty tries name ada and thirty a different guest each. Failures are counted by username and
  // network, so that count alone would let 38 through: eight for ada and one for each guest.
  // Staying below 20 takes a limit on the waiting tries as well.
  const wrong = Array.from({ length: 60 }, (_, place) =>
    outcome(login("wrong", from(`2001:db8::${place}`), place < 30 ? "ada" : `guest${place}`)),
  );
  const codes = await Promise.all(wrong);
  expect(codes.filter((code) => code === "invalid_credentials").length).toBeLessThan(20);
  expect(await outcome(login("right password", from("2001:db8::ffff")))).toBe("rate_limited");
  // This address differs in the fourth group, which makes it another network.
  expect(await outcome(login("right password", from("2001:db8:0:1::1")))).toBe("in");
});

test("a current password can't be guessed for ever", async () => {
  const { token, user } = await setUp();
  const mine = accounts.authenticate(token)?.sessionId ?? "";
  const change = (current: string) =>
    outcome(accounts.changePassword(user.id, current, "next password", mine));
  // These failures are counted by account and not by address, so the ninth try is refused even
  // with the right password.
  for (let count = 0; count < 8; count++) expect(await change("wrong")).toBe("invalid_credentials");
  expect(await change("right password")).toBe("rate_limited");
});

test("a flood of tries keeps only its sender waiting", async () => {
  const { token, user } = await setUp();
  const mine = accounts.authenticate(token)?.sessionId ?? "";
  let refused = 0;
  const count = () => {
    refused += 1;
  };
  const flood = Array.from({ length: 3 }, (_, guest) => [
    login("wrong", from("10.0.0.6"), `guest${guest}`).catch(count),
    accounts.changePassword(user.id, "wrong", "next password", mine).catch(count),
  ]);
  await login("right password");
  expect(refused).toBeLessThan(4);
  await Promise.all(flood.flat());
  expect(refused).toBe(6);
});

test("only the log tells why a sign-in failed", async () => {
  const ada = (await setUp()).user;
  // This account has an empty hash. The login below verifies against a dummy hash instead, so an
  // empty password doesn't open it.
  accounts.createForIdentity({ username: "sso", name: "Sso", role: "user" });
  log = [];
  const message = "Wrong username or password.";
  await expect(login("wrong")).rejects.toThrow(message);
  await expect(login("wrong", here, "nobody")).rejects.toThrow(message);
  await expect(login("", here, "sso")).rejects.toThrow(message);
  // An unknown name has no actor id, and `here` has no address, which the log shows as null.
  expect(log.map(({ who, draft }) => [who.actorId === ada.id, who.ip, draft.detail])).toEqual([
    [true, "10.0.0.1", { reason: "wrong password" }],
    [false, null, { reason: "unknown username" }],
    [false, null, { reason: "wrong password" }],
  ]);
});

test("a disabled or pending account is refused, and its tokens stop working", async () => {
  const { token, user } = await setUp();
  for (const [change, code, reason] of [
    ["disabled_at = 1", "disabled", "account disabled"],
    ["disabled_at = NULL, role = 'pending'", "pending", "waiting for approval"],
  ] as const) {
    log = [];
    database.exec(`UPDATE users SET ${change}`);
    expect(accounts.authenticate(token)).toBeNull();
    expect(await outcome(login("right password"))).toBe(code);
    expect(() => accounts.signInAs(user.id, here, "oidc")).toThrow(
      expect.objectContaining({ code }),
    );
    // Two entries, from the login and from signInAs: authenticate turns the token away without
    // logging.
    expect(log.map(({ draft }) => draft)).toMatchObject([
      { kind: "signin.failed", detail: { reason } },
      { kind: "signin.failed", detail: { reason, method: "oidc" } },
    ]);
  }
  // The one admin is pending by now, so no owner is found. The async wrapper makes a rejection of
  // the synchronous throw.
  await expect(async () => accounts.signInOwner(here)).rejects.toThrow("has no account yet");
});

test("a sign-in lives 30 days from its last use, renewed once a minute", async () => {
  const { token, user } = await setUp();
  const lastSeen = () => accounts.listSessions(user.id, null)[0]?.lastSeenAt;
  accounts.authenticate(token);
  const first = now;
  now += MINUTE / 2;
  // Half a minute after the last renewal nothing is written, so `lastSeenAt` stays at `first`.
  accounts.authenticate(token);
  expect(lastSeen()).toBe(first);
  now += 29 * DAY;
  accounts.authenticate(token);
  expect(lastSeen()).toBe(now);
  now += 29 * DAY;
  // By now 58 days have passed since setup, more than one sign-in's 30, so the renewal above must
  // have moved the end. The token is known to the new service because its hash is in the database.
  expect(startService().authenticate(token)?.user.id).toBe(user.id);
  // That use renewed it once more. At exactly 30 days it would still work; one millisecond later
  // it doesn't.
  now += 30 * DAY + 1;
  expect(accounts.authenticate(token)).toBeNull();
  accounts.prune();
  expect(database.get("SELECT count(*) AS count FROM auth_sessions")).toEqual({ count: 0 });
  expect(accounts.authenticate("never handed out")).toBeNull();
});

test("a new password ends the other sign-ins, the share password those from the network", async () => {
  const { user } = await setUp();
  await login("right password", { ...from("10.0.0.1"), userAgent: "x".repeat(400) });
  const network = accounts.listSessions(user.id, null).find(({ ip }) => ip !== "");
  expect(network).toMatchObject({ clientKind: "web", userAgent: "x".repeat(300) });
  expect(accounts.networkSignIns()).toBe(1);

  await accounts.setOwnerPassword("share password");
  // Setup's own sign-in outlives the new share password because it didn't come from the network.
  expect(accounts.listSessions(user.id, null)).toMatchObject([{ ip: "" }]);

  const mine = accounts.authenticate((await login("share password")).token)?.sessionId ?? "";
  const change = (current: string) =>
    accounts.changePassword(user.id, current, "newest password", mine);
  await expect(change("right password")).rejects.toThrow("The current password is wrong.");
  await change("share password");
  // Setup's sign-in is gone now too: a changed password spares just the one whose id was passed.
  expect(accounts.listSessions(user.id, mine)).toMatchObject([{ id: mine, current: true }]);
  accounts.logout(mine);
  // The password is right, but the sign-in that asks has been logged out, and that is checked
  // first.
  await expect(change("newest password")).rejects.toMatchObject({ code: "expired" });
});

test("an identity's account never joins one of the same name", () => {
  const sam = { username: "sam", name: "Sam", role: "user" } as const;
  const made = [1, 2, 3].map(() => accounts.createForIdentity(sam));
  // The number starts at 2, since the first holder has the bare name.
  expect(made.map(({ username }) => username)).toEqual(["sam", "sam2", "sam3"]);
  expect(made[0]).toMatchObject({ hasPassword: false, mustChangePassword: false });
});

// Accents are dropped and a space becomes a dot, but neither dashes nor a dot stay at the ends. A
// name that leaves too little, such as a single letter, becomes "me".
test.each([
  ["Zoë Müller", "zoe.muller"],
  ["  --Ada--  ", "ada"],
  ["李小龙", "me"],
  ["X", "me"],
  [`${"a".repeat(31)} b`, "a".repeat(31)],
])("the username of %s is %s", (name, username) => {
  expect(usernameFrom(name)).toBe(username);
});
