/*
 * Runs sign-ins of a connector called `web` against a trial tool server and its authorization
 * server, on a clock that the tests move by hand. `start` builds this anew for each test. The
 * usual path asks `manager.signIn` for a page, has the authorization server visit it, and hands
 * the parameters that come back to `manager.finishSignIn`. The connector may still be connecting
 * when that answers, so the tests poll `state` through `until`.
 */
import { expect, test, vi } from "vitest";
import { callTool } from "../../tools/trial-call.ts";
import type { McpManagerDeps } from "../connector-deps.ts";
import { trialConnectors, trialToolServer, webConnector } from "../trial-connectors.ts";

const EXPIRED = /^This sign-in has expired or was used already\. Start it again/;
const starter = { userId: "ada", browser: true, origin: "http://velmora.example" };
const until = (check: () => void) => vi.waitFor(check, { timeout: 5000, interval: 5 });

/**
 * `signIn` goes only as far as the browser's return and leaves it to the test to finish, fail or
 * delay it. `state` is a function because it has to read the manager's current entry at each call;
 * a value taken once would go stale.
 */
async function start(given: Partial<McpManagerDeps> = {}) {
  const server = await trialToolServer({ signIn: true });
  const config = webConnector(server.url, { auth: "oauth" });
  const trial = trialConnectors({ web: config }, { surface: "web", ...given });
  const { manager } = trial;
  const signIn = async () => {
    const page = await manager.signIn("web", starter);
    return server.authorization.visit(page).searchParams;
  };
  const state = () => manager.current()[0];
  return { ...trial, server, authorization: server.authorization, signIn, state };
}

test("a person signs in once, and the tokens are kept fresh", async () => {
  const { manager, server, authorization, clock, signIn, state, secrets, logged } = await start();
  await manager.tools([]);
  expect(state()).toMatchObject({ state: "error", signIn: "needed" });
  expect(state()).not.toHaveProperty("error");
  const back = await signIn();
  expect(state()).toMatchObject({ signIn: "waiting" });
  expect(manager.signingIn(back.get("state"))).toBe(true);
  expect(await manager.finishSignIn(back, "ada")).toBeNull();
  expect(await manager.finishSignIn(back, "ada")).toMatch(EXPIRED);
  await until(() => expect(state()).toMatchObject({ state: "ready" }));
  expect(state()).not.toHaveProperty("signIn");

  const tools = await manager.tools([]);
  const say = () => callTool(tools, "mcp__web__say", { text: "Hi." });
  const said = { content: [{ type: "text", text: "Hi." }] };
  clock.pass(3_600_000);
  // Two calls at once have to share one refresh: a second would show up in `asked` as a third
  // entry.
  expect(await Promise.all([say(), say()])).toEqual([said, said]);
  expect(authorization.asked).toEqual(["authorization_code", "refresh_token"]);
  // The clock stands still here, so the kept `expiresAt` can't tell that the token has ended.
  authorization.endAccess();
  expect(await say()).toEqual(said);

  const kept = JSON.parse(secrets.get("mcp-oauth:web") ?? "");
  expect(kept).toMatchObject({ redirectUrl: "http://velmora.example/oauth/callback" });
  // Cuts off the seven characters of "Bearer ". The token in the store must be among those sent,
  // so a refreshed one has to be saved as well.
  const tokens = server.asked.map(({ headers }) => headers.get("authorization")?.slice(7));
  expect(tokens).toContain(kept.tokens.access_token);
  expect(logged.join()).not.toMatch(/access-|refresh-/);

  authorization.endSignIns();
  // A lost sign-in comes back as a tool result with `isError`, not as a rejection, and the kept
  // secret goes with it.
  expect(await say()).toMatchObject({
    content: [{ text: expect.stringMatching(/^The web connector is signed out\. An admin needs/) }],
    isError: true,
  });
  expect(state()).toMatchObject({ state: "error", signIn: "needed" });
  expect(secrets.size).toBe(0);
});

test("a sign-in that allows too little is asked for again, with what is missing", async () => {
  const { manager, server, signIn, state } = await start();
  await manager.finishSignIn(await signIn(), "ada");
  await until(() => expect(state()).toMatchObject({ state: "ready" }));
  const tools = await manager.tools([]);
  server.scopes = ["tools", "files"];
  expect(await callTool(tools, "mcp__web__say", { text: "Hi." })).toMatchObject({
    content: [{ text: expect.stringMatching(/^The sign-in of the web connector doesn't allow/) }],
  });
  // The connector stays `ready`, as its sign-in still holds and merely allows too little.
  expect(state()).toMatchObject({ state: "ready", signIn: "needed" });
  const page = new URL(await manager.signIn("web", starter));
  expect(page.searchParams.get("scope")).toBe("tools files");
  // Visits the page that is already open, since the helper `signIn` would begin another sign-in.
  await manager.finishSignIn(server.authorization.visit(page.href).searchParams, "ada");
  await until(() => expect(state()?.signIn).toBeUndefined());
  expect(await callTool(await manager.tools([]), "mcp__web__say", { text: "Hi." })).toEqual({
    content: [{ type: "text", text: "Hi." }],
  });
});

test("signing out ends it until the next sign-in", async () => {
  const { manager, signIn, state, secrets } = await start();
  await manager.finishSignIn(await signIn(), "ada");
  await manager.test("web");
  await manager.signOut("web");
  expect([secrets.size, state()?.signIn]).toEqual([0, "needed"]);
  expect(await manager.tools([])).toEqual([]);
  // No connector `gone` is configured, yet signing out has to remove what is kept under its name.
  secrets.set("mcp-oauth:gone", "{}");
  await manager.signOut("gone");
  expect(secrets.size).toBe(0);
});

test("only the person who began a sign-in can end it, and not for ever", async () => {
  const { manager, authorization, clock, signIn, state } = await start();
  // A return by the wrong person, or by nobody known, uses the sign-in up too, so each round needs
  // a new one.
  for (const other of ["bob", null]) {
    const back = await signIn();
    expect(await manager.finishSignIn(back, other)).toMatch(/^Finish signing in in the browser/);
    expect(await manager.finishSignIn(back, "ada")).toMatch(EXPIRED);
  }
  const late = await signIn();
  // Ten minutes end a sign-in that is still waiting, and a late return gets the same answer as a
  // used one.
  clock.pass(600_000);
  await until(() => expect(state()?.signIn).toBeUndefined());
  expect(await manager.finishSignIn(late, "ada")).toMatch(EXPIRED);

  authorization.agrees = false;
  const refused = "Signing in failed: The sign-in was refused or didn’t finish.";
  // `finish` throws, but `finishSignIn` answers with the text, whereas `manager.signIn` rejects.
  expect(await manager.finishSignIn(await signIn(), "ada")).toBe(refused);
  authorization.agrees = true;
  authorization.returnedIssuer = "https://other.example";
  expect(await manager.finishSignIn(await signIn(), "ada")).toBe(
    "Signing in failed: The sign-in came back from another authorization server than the one it started at.",
  );
});

test("on a desktop the browser comes back to this computer", async () => {
  const { manager, authorization, state } = await start({ surface: "desktop" });
  const page = await manager.signIn("web", { userId: "ada", browser: false, origin: null });
  const back = authorization.visit(page);
  // A request for another path must not use up the sign-in, which the next fetch still completes.
  expect((await fetch(new URL("/", back))).status).toBe(404);
  const shown = await fetch(back);
  expect([shown.status, await shown.text()]).toEqual([200, expect.stringContaining("Signed in")]);
  await until(() => expect(state()).toMatchObject({ state: "ready" }));
  // `fetch` rejects only when no answer comes, not on an error status, so this shows that nothing
  // listens there any more.
  await until(async () => expect(fetch(back)).rejects.toThrow());
});

test("where no clients are registered, a public server tells who it is", async () => {
  const { manager, authorization } = await start();
  const origin = "https://velmora.example";
  const client = async () =>
    new URL(await manager.signIn("web", { ...starter, origin })).searchParams.get("client_id");
  const own = `${origin}/oauth/client-metadata.json`;
  // While the server offers a registration endpoint, `clientMetadataUrl` is undefined and the
  // client gets its id by registering. Without one, the address of the metadata is itself the id.
  expect(await client()).not.toBe(own);
  authorization.registersClients = false;
  expect(await client()).toBe(own);
  await expect(manager.signIn("web", { ...starter, origin: null })).rejects.toThrow(
    "This server doesn’t know the address to come back to.",
  );
  await expect(manager.signIn("other", starter)).rejects.toThrow(
    "other doesn’t sign in with OAuth.",
  );
});

test("a sign-in page has to be encrypted", async () => {
  const { manager, authorization, state } = await start();
  // Plain http passes only for loopback hosts, which this isn't. The message names just the
  // origin, so `/authorize` is missing from it.
  authorization.page = "http://sign-in.example/authorize";
  const message =
    "Signing in failed: The sign-in page must use https, but it is http://sign-in.example.";
  await expect(manager.signIn("web", starter)).rejects.toThrow(message);
  await manager.test("web");
  expect(state()?.signIn).toBe("needed");
});

test("another address never sees the tokens", async () => {
  const { manager, servers, signIn, state } = await start();
  await manager.finishSignIn(await signIn(), "ada");
  await until(() => expect(state()).toMatchObject({ state: "ready" }));
  const other = await trialToolServer();
  // Keeps the name `web` and changes only the address, so the tokens kept under that name belong
  // to the old server.
  servers.web = webConnector(other.url, { auth: "oauth" });
  manager.sync();
  await until(() => expect(state()).toMatchObject({ state: "error", signIn: "needed" }));
  // Not even a request without a token may have reached the new address.
  expect(other.asked).toEqual([]);
});
