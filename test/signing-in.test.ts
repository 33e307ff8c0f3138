/** People on their way into a server, and into the desktop app of their own computer. */
import { OpenidProvider } from "@velmora/testkit/openid-provider";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow, type Window } from "./stand/open-window.ts";
import { ADMIN, SETUP_TOKEN, type Stand, startStand } from "./stand/stand.ts";

const { stand, open } = inBrowser();
const platform = { surface: "web" } as const;

// A server with nobody but its admin, for all tests that don't need a fresh one.
let server: Stand;
let admin: Window;
// The tests below leave their accounts, settings and provider on this one server, so each new
// person needs a username that no other test uses.
beforeAll(async () => {
  server = await startStand({ past: "none", platform });
  admin = openWindow(server.backend, { token: server.signIn() });
}, 120_000);
// If the start failed, either of these may be unset, and a plain call would hide the first error
// behind a second.
afterAll(async () => {
  admin?.close();
  await server?.close();
});

// A busy machine takes its time to draw a page.
const patient = { timeout: 90_000 };

/**
 * `person: null` opens the page signed out, so each test makes its own way in.
 */
const visit = (route = "/", at = server) => open({ at, route, person: null });

/** Types into the named fields and presses Enter in the last one. */
async function fill(page: Page, fields: Readonly<Record<string, string>>): Promise<void> {
  // Fields that aren't named keep what they hold, which lets a test correct a single field after a
  // refusal. `exact` keeps "Password" from also matching "New password".
  for (const [label, value] of Object.entries(fields))
    await page.getByLabel(label, { exact: true }).fill(value);
  // The key goes to the field filled last, so the order of `fields` matters: the last one must
  // belong to the form that is to be sent.
  await page.keyboard.press("Enter");
}

/**
 * Matches any part of a text, whatever its case, so "is taken" is enough for a longer message.
 */
const says = (page: Page, text: string) => page.getByText(text).waitFor();

/** Goes to a page that only people who are signed in see. */
async function isIn(page: Page): Promise<void> {
  // Signing in may load the page anew, which would take the next address away with it.
  await page.getByLabel("Sidebar", { exact: true }).waitFor();
  // Changing only the hash moves within the page without loading it, so the sign-in must already
  // be in place.
  await page.evaluate("location.hash = '#/link'");
  await says(page, "Sign in a terminal");
}

const signIn = { Username: ADMIN.username, Password: ADMIN.password };

test("a fresh server is set up, left and entered again", patient, async () => {
  const fresh = await stand({ past: "new", platform });
  const page = await visit("/", fresh);
  // The username has a blank at its end, yet the later sign-in with `ADMIN.username` has to reach
  // this same account.
  const account = { "Full name": ADMIN.name, Username: "Ada ", Password: ADMIN.password };
  await fill(page, { ...account, "Setup token": "guessed" });
  await says(page, "That setup token is wrong.");
  // Only the token is typed again, so the refused form must have kept the other three fields.
  await fill(page, { "Setup token": SETUP_TOKEN });
  await isIn(page);

  // The sign-in ends elsewhere: the page hears of it.
  const window = openWindow(fresh.backend, { token: fresh.signIn() });
  onTestFinished(() => window.close());
  // Two sign-ins exist, this window's and the page's. `current` marks the one that asks, so what
  // is left is the page's.
  const [other] = (await window.call("account.sessions", {})).filter(({ current }) => !current);
  await window.call("account.revokeSession", { id: other?.id ?? "" });
  await says(page, "Sign in to continue to Velmora.");
  // The later `Password` replaces the one spread from `signIn`.
  await fill(page, { ...signIn, Password: "something else" });
  await says(page, "Wrong username or password.");
  await fill(page, signIn);
  await isIn(page);
});

test("an invited person makes an account, by link and by code", patient, async () => {
  const byLink = await admin.call("invites.create", { role: "user" });
  const page = await visit(`/invite/${byLink.code}`);
  await says(page, "You’re invited");
  // The admin has this name already. The refusal must not use up the invite, because the next step
  // sends the same form with another name.
  await fill(page, { "Full name": "Bob", Username: ADMIN.username, Password: "long enough" });
  await says(page, "is taken");
  await fill(page, { Username: "bob" });
  // Were the page to leave the invite address only later, it could overwrite the one that `isIn`
  // goes to.
  await page.waitForURL((url) => !url.hash.includes("invite"));
  await isIn(page);

  const { code } = await admin.call("invites.create", { role: "user" });
  const other = await visit();
  await other.getByRole("button", { name: "I have a code" }).click();
  // Four characters where sixteen are needed, so the message is about the length and not about an
  // unknown code.
  await fill(other, { "Invite code": "A1B2" });
  await says(other, "An invite code has 16 letters and digits");
  // People copy codes by hand, so lower case and blanks in place of hyphens must be accepted too.
  await fill(other, { "Invite code": code.toLowerCase().replaceAll("-", " ") });
  await fill(other, { "Full name": "Cy", Username: "cy", Password: "long enough" });
  await isIn(other);
});

test("a temporary password gives way to the person's own", patient, async () => {
  const { temporaryPassword } = await admin.call("users.create", {
    username: "dora",
    name: "Dora",
    role: "user",
  });
  const page = await visit();
  await fill(page, { Username: "dora", Password: temporaryPassword });
  await says(page, "Dora, an admin gave you a temporary password.");
  // The second one ends in "t" instead of "d", so the two differ by a single letter.
  const next = { "New password": "my own password", "Confirm new password": "my own passwort" };
  await fill(page, { "Temporary password": temporaryPassword, ...next });
  await says(page, "The passwords don’t match.");
  // The other two fields still hold their values, so correcting this one completes the form.
  await fill(page, { "Confirm new password": "my own password" });
  await isIn(page);
});

test("a person asks for an account and waits", patient, async () => {
  // Stays in force on the shared server for the tests that follow.
  await admin.call("settings.set", { path: ["server", "signup"], value: "open" });
  const page = await visit();
  await page.getByRole("button", { name: "Create an account" }).click();
  await fill(page, { "Full name": "Eve", Username: "eve", Password: "long enough" });
  await says(page, "Waiting for approval");
  await page.getByRole("button", { name: "Back to sign in" }).click();
  // The password is right, but an account that waits for approval gets the same notice instead of
  // being let in.
  await fill(page, { Username: "eve", Password: "long enough" });
  await says(page, "Waiting for approval");
});

test("a terminal is let in with its code", patient, async () => {
  // Opened without a token, as a terminal has none before it is approved.
  const terminal = openWindow(server.backend);
  onTestFinished(() => terminal.close());
  // `code` is what the person confirms in the browser, while `pollToken` stays with the terminal,
  // which collects its sign-in with it.
  const { code, pollToken } = await terminal.call("auth.terminalStart", {
    deviceName: "attic",
    platform: "linux",
  });
  const page = await visit(`/link?code=${code.toLowerCase()}`);
  // The code from the address has to outlast this sign-in, since nobody types it again before
  // "Continue".
  await fill(page, signIn);
  await page.getByRole("button", { name: "Continue" }).click();
  await says(page, "Sign in Velmora CLI on attic?");
  await page.getByRole("button", { name: "Approve" }).click();
  await says(page, "Your terminal is signed in");
  const answer = await terminal.call("auth.terminalPoll", { pollToken });
  expect(answer).toMatchObject({ state: "approved", user: { username: ADMIN.username } });
});

test("a passkey signs in without a password", patient, async () => {
  const page = await visit();
  // The DevTools protocol exists only in Chromium. The authenticator added through it belongs to
  // this page, so the passkey must be made and used here.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("WebAuthn.enable");
  // A resident key lets the sign-in go without a username, and `isUserVerified` answers the check
  // of the person without a prompt.
  await devtools.send("WebAuthn.addVirtualAuthenticator", {
    options: {
      protocol: "ctap2",
      transport: "internal",
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
    },
  });
  await fill(page, signIn);
  await isIn(page);
  // Runs inside the page because the requests need its cookie and the passkey calls need its
  // browser. The last request signs out, so the button below has something to do.
  await page.evaluate(`(async () => {
    const post = async (path, body) => (await fetch(path, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(body),
    })).json();
    const { flowId, options } = await post("api/passkeys/options", {});
    const publicKey = PublicKeyCredential.parseCreationOptionsFromJSON(options);
    const response = (await navigator.credentials.create({ publicKey })).toJSON();
    await post("api/passkeys", { flowId, response, name: "This laptop" });
    await post("api/auth/logout", {});
  })()`);
  await page.getByRole("button", { name: "Sign in with a passkey" }).click();
  await isIn(page);
});

test("an identity provider signs people in, or says why not", patient, async () => {
  const provider = await OpenidProvider.start({ clientId: "velmora" });
  onTestFinished(() => provider.close());
  const club = { name: "Club", issuer: provider.issuer, clientId: "velmora" };
  const { id } = await admin.call("oidc.save", { ...club, newAccounts: "none" });
  const page = await visit();
  // Stands in for the visit to the provider: each request to it is answered with a redirect to
  // where the provider would send the person back.
  await page.route(`${provider.issuer}/**`, (route) => {
    const back = provider.visit(route.request().url()).href;
    return route.fulfill({ status: 302, headers: { location: back } });
  });
  await page.getByRole("button", { name: "Continue with Club" }).click();
  await says(page, "There’s no account for this sign-in here.");
  // A refusal comes back as `/?signIn=` and a code, which the page has to remove from its address
  // once it has told the person.
  expect(page.url()).not.toContain("signIn");

  // With the `id` this changes the saved provider. A second one of the same name would leave two
  // buttons for the click below to choose from.
  await admin.call("oidc.save", { id, ...club, newAccounts: "user" });
  // Listening starts before the click, or a quick return could load the page unnoticed and leave
  // the wait hanging.
  const isBack = page.waitForEvent("load");
  await page.getByRole("button", { name: "Continue with Club" }).click();
  await isBack;
  await isIn(page);
});

test(
  "this computer's own backend greets its person, and locks for everybody else",
  patient,
  async () => {
    const desktop = await stand({ past: "new", desktop: true });
    const page = await visit("/", desktop);
    await fill(page, { "Your name": " " });
    await says(page, "Enter your name.");
    await fill(page, { "Your name": "Ada" });
    await isIn(page);

    const window = openWindow(desktop.backend, {
      token: desktop.signIn(),
      client: { clientKind: "desktop" },
    });
    // Setting a PIN doesn't lock anything yet; the next call does.
    await window.call("lock.set", { lock: { kind: "pin", secret: "2468" } });
    await window.call("lock.lock", {});
    window.close();
    await says(page, "Welcome back, Ada. Enter your PIN to continue.");
    await fill(page, { PIN: "1a3" });
    await says(page, "That PIN is wrong.");
    // Loading the page anew must not get around the lock, so the PIN is still asked for.
    await page.reload();
    await fill(page, { PIN: "2468" });
    await isIn(page);

    // A backend that starts again is locked, and can't tell a window that it has lost.
    await desktop.stop();
    await desktop.start();
    await says(page, "Velmora is locked");
    await fill(page, { PIN: "2468" });
    // The page is still at the address where `isIn` left it, so unlocking alone brings this text
    // back.
    await says(page, "Sign in a terminal");
  },
);
