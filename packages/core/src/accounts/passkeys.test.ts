/*
 * Plays whole passkey registrations and sign-ins against an in-memory database, with a simulated
 * authenticator answering where a browser would. Everything is rebuilt before each test, and both
 * services read one adjustable clock, so a test ages a request by raising `now`. The two helpers
 * run a full round trip; tests that need a stale, misdirected or altered answer call the steps
 * themselves.
 */
import { PasskeyAuthenticator } from "@velmora/testkit/passkey-authenticator";
import { beforeEach, expect, test } from "vitest";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { AccountService } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { Passkeys } from "./passkeys.ts";
import type { UserRow } from "./user-row.ts";

/**
 * The port belongs to the origin that answers are checked against, but not to the relying party
 * id, which is just `ai.example`.
 */
const site = { name: "Velmora", origin: "https://ai.example:8443" };
const web: ClientInfo = { clientKind: "web", ip: "10.0.0.1" };
/**
 * A flow that is unknown, used up, too old, another person's or begun for the other purpose gives
 * this same message.
 */
const expired = "That passkey request expired. Try again.";

let database: Database;
let now: number;
let accounts: AccountService;
let passkeys: Passkeys;
let device: PasskeyAuthenticator;
let ada: UserRow;
let bob: UserRow;

beforeEach(() => {
  database = openDatabase(":memory:");
  now = 1_000_000;
  accounts = new AccountService({ database, now: () => now });
  passkeys = new Passkeys({ database, accounts, now: () => now });
  device = new PasskeyAuthenticator();
  [ada, bob] = [account("ada"), account("bob")];
});

const account = (username: string) =>
  accounts.insertUser({ username, name: username, role: "user", passwordHash: "" });

/**
 * The default person is evaluated at each call, so it is the `ada` of the current test.
 */
async function register(person = ada, name = "Laptop") {
  const { flowId, options } = await passkeys.registrationOptions(person, site);
  const answer = device.create(options, site.origin);
  return passkeys.register(person, flowId, answer, site, name);
}

async function signIn() {
  const { flowId, options } = await passkeys.authenticationOptions(site);
  return passkeys.signIn(flowId, device.get(options, site.origin), site, web);
}

test("a person signs in with a passkey that they added", async () => {
  const added = await register();
  expect(passkeys.list(ada.id)).toEqual([
    { id: added.id, name: "Laptop", createdAt: now, lastUsedAt: null },
  ]);
  // The options list Ada's credential as excluded, so the device declines before
  // `passkeys.register` is reached.
  await expect(register()).rejects.toThrow("already holds a passkey for this account");

  // Moves the clock off the creation time, so that `lastUsedAt` can't match by accident.
  now += 5;
  // The second round is checked against the counter that the first one stored.
  for (let count = 0; count < 2; count++) expect((await signIn()).user.id).toBe(ada.id);
  expect(passkeys.list(ada.id)[0]?.lastUsedAt).toBe(now);
  expect(accounts.listSessions(ada.id, null)[0]).toMatchObject({ ip: web.ip });

  // The passkey still verifies; the refusal comes from `signInAs`, which runs after that.
  database.exec("UPDATE users SET disabled_at = 1");
  await expect(signIn()).rejects.toMatchObject({ code: "disabled" });
  // Bob's id with Ada's passkey matches no row, so nothing is deleted and nothing is thrown.
  passkeys.remove(bob.id, added.id);
  expect(passkeys.list(ada.id)).toHaveLength(1);
  passkeys.remove(ada.id, added.id);
  // The device still holds its key and answers, but the row to check it against is gone.
  await expect(signIn()).rejects.toThrow("That passkey isn’t registered here.");
});

test("names are cut, and a blank one is replaced", async () => {
  await register(ada, "x".repeat(100));
  // The first device already holds a passkey for Ada and would decline a second.
  device = new PasskeyAuthenticator();
  await register(ada, "  ");
  // Both rows have the same creation time, so the later insert comes first through `rowid`.
  expect(passkeys.list(ada.id).map(({ name }) => name)).toEqual(["Passkey", "x".repeat(80)]);
});

test("an answer counts once, in time, for its own person and purpose", async () => {
  const { flowId, options } = await passkeys.registrationOptions(ada, site);
  const answer = device.create(options, site.origin);
  const add = (person: UserRow, flow: string) => passkeys.register(person, flow, answer, site, "");
  // Bob's attempt fails on the user id but uses the flow up, which is why Ada's own attempt on the
  // next line fails too.
  await expect(add(bob, flowId)).rejects.toThrow(expired);
  await expect(add(ada, flowId)).rejects.toThrow(expired);

  await register();
  const registration = await passkeys.registrationOptions(ada, site);
  const signingIn = await passkeys.authenticationOptions(site);
  const signed = device.get(signingIn.options, site.origin);
  // The registration flow carries Ada's id where a sign-in expects null. The sign-in flow isn't
  // touched by this and stays open for the check below.
  await expect(passkeys.signIn(registration.flowId, signed, site, web)).rejects.toThrow(expired);
  // Exactly the lifetime: the flow ends at 1,300,000 and the clock now reads 1,300,000, which
  // already counts as too old.
  now += 5 * 60_000;
  await expect(passkeys.signIn(signingIn.flowId, signed, site, web)).rejects.toThrow(expired);
});

test("answers from another page, another key or an unverified person are refused", async () => {
  await register();
  const elsewhere = "https://evil.ai.example:8443";
  // Each case needs a flow of its own, since a failed attempt uses one up.
  const begin = async () => {
    const { flowId, options } = await passkeys.authenticationOptions(site);
    return { flowId, options, answer: device.get(options, site.origin) };
  };
  const phished = await begin();
  const signedElsewhere = device.get(phished.options, elsewhere);
  const forged = await begin();
  // A genuine signature by the right key, but made over the challenge of another flow.
  const { signature } = phished.answer.response;
  const withOtherSignature = {
    ...forged.answer,
    response: { ...forged.answer.response, signature },
  };
  device.verifiesUser = false;
  const unverified = await begin();
  for (const [flowId, answer] of [
    [phished.flowId, signedElsewhere],
    [forged.flowId, withOtherSignature],
    [unverified.flowId, unverified.answer],
  ] as const) {
    // Failed checks read the same as an unknown passkey, so the caller can't tell which one it
    // was.
    await expect(passkeys.signIn(flowId, answer, site, web)).rejects.toThrow(
      "isn’t registered here",
    );
  }
  // The device still skips user verification, so registration is refused for that as well.
  await expect(register(bob)).rejects.toThrow("The passkey couldn’t be verified. Try again.");
});

test("the oldest of too many open requests is dropped", async () => {
  await register();
  const first = await passkeys.authenticationOptions(site);
  const second = await passkeys.authenticationOptions(site);
  // With the two above this makes 1,001 requests. The last finds 1,000 open and drops only the
  // oldest, so `first` is gone and `second` remains.
  for (let count = 0; count < 999; count++) await passkeys.authenticationOptions(site);
  const finish = ({ flowId, options }: typeof first) =>
    passkeys.signIn(flowId, device.get(options, site.origin), site, web);
  await expect(finish(first)).rejects.toThrow(expired);
  expect((await finish(second)).user.username).toBe("ada");
});
