/*
 * Runs whole sign-ins against a test identity provider, with a fresh in-memory database and a
 * clock set by hand. Each test starts its own provider, saves it as "School" and then goes through
 * `begin`, a visit to the provider and `finish`, as a browser would. The helpers `signIn` and
 * `connect` wrap that round trip, while tests about misuse take it apart to mix up flows, browsers
 * and answers. Between visits, tests change what the provider claims and then look at the
 * accounts, the error codes and the log.
 */
import type { OidcProviderInput } from "@velmora/protocol/ws-auth";
import { OpenidProvider, type OpenidProviderOptions } from "@velmora/testkit/openid-provider";
import { afterEach, beforeEach, expect, test } from "vitest";
import { SecretStore } from "../secrets/secret-store.ts";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { AccountService } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { Oidc } from "./oidc.ts";

const web: ClientInfo = { clientKind: "web", ip: "10.0.0.1" };
const callback = "https://ai.example/api/auth/oidc/school/callback";
/**
 * Stores secrets as plain text, so that the tests need no key.
 */
const plain = { encrypt: async (text: string) => text, decrypt: async (text: string) => text };

let database: Database;
let now: number;
let secrets: SecretStore;
let accounts: AccountService;
let oidc: Oidc;
let log: string[];
let provider: OpenidProvider;

beforeEach(() => {
  database = openDatabase(":memory:");
  now = 1_000_000;
  log = [];
  secrets = new SecretStore(database, plain);
  accounts = new AccountService({ database, now: () => now });
  const note = (message: string, reason: string) => log.push(`${message}: ${reason}`);
  oidc = new Oidc({ database, accounts, secrets, log: note, now: () => now });
});
afterEach(() => provider.close());

/**
 * Each test has to call this before `save` or `signIn`, which read the shared `provider`; the
 * clean-up after each test closes it.
 */
async function startProvider(options: Partial<OpenidProviderOptions> = {}): Promise<void> {
  provider = await OpenidProvider.start({ clientId: "velmora", ...options });
}

/**
 * Without an `id` in the input this adds a provider, so a second call in one test has to pass the
 * id to change the first one.
 */
const save = (input: Partial<OidcProviderInput> = {}) =>
  oidc.save({
    name: "School",
    issuer: provider.issuer,
    clientId: "velmora",
    newAccounts: "user",
    ...input,
  });

/** Goes to the provider and back in one browser; answers the account that it is signed in to. */
async function signIn(): Promise<string> {
  const { flowId, url } = await oidc.begin("school", callback);
  const result = await oidc.finish("school", flowId, provider.visit(url).search, null, web);
  return "signedIn" in result ? result.signedIn.user.username : "connected";
}

/**
 * Passing another `browserOf` stands for an answer that arrives in a browser where somebody else,
 * or nobody, is signed in.
 */
async function connect(userId: string, browserOf: string | null = userId) {
  const { flowId, url } = await oidc.begin("school", callback, userId);
  return oidc.finish("school", flowId, provider.visit(url).search, browserOf, web);
}

test.each([
  ["a public client", {}],
  ["a secret in the header", { secret: "a long secret" }],
  ["a secret in the body", { secret: "a long secret", secretMethod: "client_secret_post" }],
] as const)("somebody new gets an account, with %s", async (_what, options) => {
  await startProvider(options);
  await save("secret" in options ? { clientSecret: options.secret } : {});
  // Takes the name "zoe" beforehand, so that the newcomer, whose address also gives "zoe", has to
  // become "zoe2".
  accounts.createForIdentity({ username: "zoe", name: "Zoe", role: "user" });
  provider.person = { sub: "1", email: "Zoë@school.example" };
  provider.profile = { sub: "1", name: " Zoë Müller " };
  expect(await signIn()).toBe("zoe2");
  // The same `sub` with another address and user name still leads to zoe2, although an account
  // called zoe exists.
  provider.person = { sub: "1", email: "other@school.example", preferred_username: "zoe" };
  expect(await signIn()).toBe("zoe2");
  expect(accounts.list()[1]).toMatchObject({
    name: "Zoë Müller",
    role: "user",
    hasPassword: false,
  });
  // One read by `save`, which keeps no copy, and one by the first `begin`; the three later steps
  // use the configuration kept from it.
  expect(provider.discoveries).toBe(2);
});

test("the policy decides about people without an account", async () => {
  await startProvider();
  const { id } = await save({ newAccounts: "none" });
  await expect(signIn()).rejects.toMatchObject({ code: "no_account" });
  // The refusal comes before anything is written, so no account is left behind.
  expect(accounts.list()).toEqual([]);

  // Here the account is made and stays, and only the signing in is refused. Once its role changes,
  // the same identity gets in without a second account.
  await save({ id, newAccounts: "pending" });
  await expect(signIn()).rejects.toMatchObject({ code: "pending" });
  database.exec("UPDATE users SET role = 'user'");
  expect(await signIn()).toBe("user");
  expect(accounts.list()).toHaveLength(1);
  expect(oidc.list()).toMatchObject([{ id: "school", people: 1, secret: null }]);
});

test("two first sign-ins at once make one account", async () => {
  await startProvider();
  await save();
  // Both find no identity when they begin; whichever finishes last has to find the one that the
  // other has just connected.
  expect(await Promise.all([signIn(), signIn()])).toEqual(["user", "user"]);
  expect(accounts.list()).toHaveLength(1);
});

test("an answer is believed once, in time, in its browser, and only when it is the provider's", async () => {
  await startProvider();
  await save();
  const begun = await oidc.begin("school", callback);
  const { search } = provider.visit(begun.url);
  const finish = (flowId: string, query = search, id = "school") =>
    oidc.finish(id, flowId, query, null, web);
  await finish(begun.flowId);
  await expect(finish(begun.flowId)).rejects.toMatchObject({ code: "expired" });
  // The flow belongs to "school", so finishing it under another provider's id is refused before
  // the provider is even looked up.
  await expect(finish((await oidc.begin("school", callback)).flowId, search, "x")).rejects.toThrow(
    "That sign-in expired.",
  );
  const late = await oidc.begin("school", callback);
  // Exactly the lifetime of a flow, which already counts as too late.
  now += 10 * 60_000;
  await expect(finish(late.flowId)).rejects.toMatchObject({ code: "expired" });

  const failed = { code: "oidc_failed" };
  // A code that another browser brought back
  const other = await oidc.begin("school", callback);
  // The query carries the `state` of the first flow, which doesn't match the one kept for this
  // flow.
  await expect(finish(other.flowId)).rejects.toMatchObject(failed);
  for (const forged of [{ nonce: "replayed" }, { sub: undefined }]) {
    provider.forged = forged;
    await expect(signIn()).rejects.toMatchObject(failed);
  }
  // The mixed-up answer and the two forged tokens. Expired flows are turned away before the
  // exchange and log nothing.
  expect(log).toHaveLength(3);
  expect(log[0]).toMatch(/^Sign-in with identity provider school failed: ./);
  provider.agrees = false;
  await expect(signIn()).rejects.toMatchObject({ code: "denied" });
});

test("people connect a provider to their own account, and keep a way in", async () => {
  await startProvider();
  await save();
  const person = (username: string) =>
    accounts.createForIdentity({ username, name: username, role: "user" }).id;
  const [ada, bob] = [person("ada"), person("bob")];
  expect(oidc.identities(ada).available).toEqual([{ id: "school", name: "School" }]);
  await expect(connect(ada, bob)).rejects.toMatchObject({ code: "expired" });
  await expect(connect(ada, null)).rejects.toMatchObject({ code: "expired" });
  provider.person = { sub: "1", email: "ada@school.example" };
  expect(await connect(ada)).toEqual({ connected: true });
  // The provider still answers as the person with `sub` 1, whom the line before connected to the
  // other account.
  await expect(connect(bob)).rejects.toMatchObject({ code: "identity_taken" });
  expect(await signIn()).toBe("ada");

  const { connected, available } = oidc.identities(ada);
  expect(connected).toMatchObject([{ provider: "School", label: "ada@school.example" }]);
  expect(available).toEqual([]);
  const id = connected[0]?.id ?? "";
  // The only identity of an account with no password and no passkey; after the password is set
  // below, the same call goes through.
  expect(() => oidc.removeIdentity(ada, id)).toThrow("This is how you sign in.");
  const mine = accounts.listSessions(ada, null)[0]?.id ?? "";
  await accounts.changePassword(ada, "", "a password", mine);
  oidc.removeIdentity(ada, id);
  expect(oidc.identities(ada).connected).toEqual([]);
});

test("people of any organisation sign in through Microsoft", async () => {
  await startProvider({ path: "/organizations/v2.0", tenant: "school-1" });
  oidc = new Oidc({ database, accounts, secrets, log: () => {}, fetch: provider.fetch });
  const { issuer } = await save();
  // The entered address is kept, since the provider states only a pattern with a placeholder for
  // the organisation.
  expect(issuer).toBe("https://login.microsoftonline.com/organizations/v2.0");
  expect([await signIn(), await signIn()]).toEqual(["user", "user"]);
  // Another organisation may count its people in the same way.
  provider.forged = { tid: "school-2" };
  await expect(signIn()).rejects.toMatchObject({ code: "oidc_failed" });
});

test("a provider is found however its issuer is entered, and only then saved", async () => {
  await startProvider({ path: "/realm/", secret: "first secret value" });
  // The provider's own name ends in a slash. This form lacks it, so the first try at reading the
  // configuration fails and the one with the slash succeeds.
  const entered = provider.issuer.slice(0, -1);
  const document = `${entered}/.well-known/openid-configuration`;
  const first = await save({ issuer: document, clientSecret: "first secret value" });
  expect(first).toMatchObject({ id: "school", issuer: provider.issuer, secret: "••••alue" });
  await expect(save()).rejects.toThrow("There already is a provider called School.");
  // An id that is given but unknown is an error, and is not taken as a wish to add a provider.
  for (const id of ["gone", ""]) {
    await expect(save({ id })).rejects.toThrow("No such provider.");
  }
  await expect(save({ id: "school", issuer: `${entered}/x` })).rejects.toThrow(
    `Couldn’t read the provider’s configuration at ${entered}/x: `,
  );

  // No secret is passed, so the stored one is used for the trial and kept. A new name leaves the
  // id, and with it the callback address, as it was.
  expect(await save({ id: "school", name: "Uni", issuer: entered })).toMatchObject({
    name: "Uni",
    issuer: provider.issuer,
    secret: "••••alue",
  });
  expect(await signIn()).toBe("user");
  expect((await save({ id: "school", clientSecret: "" })).secret).toBeNull();
  expect(secrets.has("oidc-school")).toBe(false);

  provider.close();
  now += 60 * 60_000;
  // The last `save` put the name back to School and dropped the kept configuration, so `begin` has
  // to ask the closed provider.
  await expect(oidc.begin("school", callback)).rejects.toThrow("School isn’t answering.");
  oidc.remove("school");
  expect(oidc.options()).toEqual([]);
  await expect(oidc.begin("school", callback)).rejects.toThrow("isn’t set up on this server");
});
