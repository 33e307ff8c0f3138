/*
 * Tests the ways into an account through the calls of a trial backend: first setup, local sign-in,
 * invites, a terminal approved in the browser and a phone that pairs. Each window stands for a
 * connection of its own, opened with or without a token. A call that signs in changes the window
 * it was made on, so a later `account.get` there shows whose account it now holds. Each test
 * builds its own backend, so no account carries over.
 */
import { expect, test } from "vitest";
import { trialBackend } from "./trial-backend.ts";

const ada = { username: "ada", name: "Ada", password: "correct horse", clientKind: "web" } as const;
const phone = { client: { clientKind: "mobile", ip: "10.0.0.7" } } as const;

test("a server's first account needs the setup token, and signs its window in", async () => {
  const { window } = await trialBackend({ surface: "web", setupToken: "from-the-log" });
  const page = window();
  const wrong = { data: { code: "invalid_setup_token" } };
  // A missing token is refused with the same code as a wrong one.
  await expect(page.call("auth.setup", ada)).rejects.toMatchObject(wrong);
  await expect(page.call("auth.setup", { ...ada, setupToken: "x" })).rejects.toMatchObject(wrong);
  // The refused attempts must not have left an account behind, or setup would no longer be
  // required.
  expect((await page.call("auth.status", {})).setupRequired).toBe(true);
  // The local setup asks for no token, so a backend with the web surface has to refuse it.
  await expect(page.call("auth.setupLocal", ada)).rejects.toThrow("Only the desktop app running");

  await page.call("auth.setup", { ...ada, setupToken: "from-the-log" });
  expect(await page.call("auth.status", {})).toMatchObject({ setupRequired: false });
  expect(await page.call("account.get", {})).toMatchObject({ username: "ada", role: "admin" });
});

test("signing out ends the sign-in in every window that uses it, and in no other", async () => {
  const { window } = await trialBackend();
  const first = window();
  const { token } = await first.call("auth.setupLocal", { name: "Ada", clientKind: "desktop" });
  // This window shares the first one's token and so its sign-in, while `other` gets a separate
  // sign-in to the same account.
  const second = window(token);
  const other = window();
  await other.call("auth.localSignIn", { clientKind: "desktop" });
  // Listening starts before the logout, or the event could be missed.
  const toldSecond = second.hear("auth.signedOut");
  await first.call("auth.logout", {});
  expect(toldSecond).toHaveLength(1);
  await expect(second.call("account.get", {})).rejects.toThrow("Sign in to continue.");
  // The array has to match in length too, so this also shows that the ended sign-in is gone from
  // the account's list.
  expect(await other.call("account.sessions", {})).toMatchObject([{ current: true }]);
});

test("an invite leads to an account, and a wrong one to a refusal with its own code", async () => {
  const { person, window } = await trialBackend({ surface: "web" });
  const admin = await person("root");
  const { code, invite } = await admin.call("invites.create", { role: "user" });
  const guest = window();
  // Checking an invite doesn't use it up: the same code still works for the account below.
  expect(await guest.call("auth.checkInvite", { invite: code })).toEqual({ ok: true });
  await guest.call("auth.acceptInvite", { ...ada, invite: code });
  expect(await guest.call("account.get", {})).toMatchObject({ username: "ada", role: "user" });
  expect(await admin.call("invites.list", {})).toMatchObject([
    { id: invite.id, usedBy: expect.any(String) },
  ]);

  // Another username, so that the refusal can only come from the used invite and not from a name
  // that is taken.
  const late = { ...ada, username: "bob", invite: code };
  const refusal = { data: { code: "invalid_invite" } };
  await expect(window().call("auth.acceptInvite", late)).rejects.toMatchObject(refusal);
  // An invite code in the input makes no difference to the open sign-up, which is closed here.
  const closed = { data: { code: "signup_closed" } };
  await expect(window().call("auth.signup", late)).rejects.toMatchObject(closed);
});

test("a terminal is signed in once by a person in the browser", async () => {
  const { person, window } = await trialBackend({ surface: "web" });
  const admin = await person("root");
  const origin = "https://velmora.test";
  const terminal = window(undefined, { ...phone, origin });
  const about = { deviceName: "laptop", platform: "linux" };
  // Two values with separate jobs: the person confirms `code` in the browser, and the terminal
  // alone asks with `pollToken`.
  const { code, pollToken, verifyUrl } = await terminal.call("auth.terminalStart", about);
  expect(verifyUrl).toBe(`${origin}/#/link`);
  expect(await terminal.call("auth.terminalPoll", { pollToken })).toEqual({ state: "pending" });
  expect(await admin.call("auth.terminalRequest", { code })).toMatchObject(about);
  await admin.call("auth.terminalDecide", { code, approve: true });
  expect(await terminal.call("auth.terminalPoll", { pollToken })).toMatchObject({
    state: "approved",
  });
  expect((await terminal.call("account.get", {})).name).toBe("root");
  // An approval can be collected once. The same token has expired by the second poll, even for the
  // window that it signed in.
  expect(await terminal.call("auth.terminalPoll", { pollToken })).toEqual({ state: "expired" });
});

test("a phone scans the code that a person's window shows", async () => {
  const { signUp, window } = await trialBackend({ surface: "web" });
  const token = await signUp("ada");
  const openedAt = (origin: string) => window(token, { origin }).call("account.pairStart", {});
  // All three mean the computer itself, as a host name, in IPv4 and in IPv6, so a phone that
  // followed one would only reach itself.
  for (const here of ["http://localhost:8080", "http://127.0.0.1:80", "http://[::1]:80"]) {
    await expect(openedAt(here)).rejects.toThrow("which a phone cannot reach");
  }
  // Another window of the same account listens, since the event goes to the user and not just to
  // the window that showed the code.
  const heard = window(token).hear("account.phonePaired");
  const { addresses, pollToken } = await openedAt("https://velmora.test/");
  // The trailing slash of the origin is gone.
  expect(addresses).toEqual(["https://velmora.test"]);

  const app = window(undefined, phone);
  const device = { name: "Ada’s phone" };
  // No decision is needed in between: a signed-in window made the code, so the first poll already
  // signs the phone in.
  await app.call("auth.terminalPoll", { pollToken, device });
  // The phone sent only a name; the handler fills in the rest with empty strings.
  expect(heard).toEqual([{ name: "Ada’s phone", model: "", appVersion: "" }]);
  expect((await app.call("account.get", {})).name).toBe("ada");
});
