/** Admins connecting services of models, and deciding who may use what. */
import { ComfyUi } from "@velmora/testkit/media-server/comfyui";
import { startMediaServer } from "@velmora/testkit/media-server/media-server";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { RelayServer } from "@velmora/testkit/relay-server/relay-server";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { invitePeople } from "./stand/data/people.ts";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();
/**
 * In milliseconds, for a whole test; Vitest's default of five seconds is too short for these walks
 * through several dialogs.
 */
const patient = { timeout: 120_000 };

/**
 * A model server that takes one key, offers one model and gives the same answer to whatever the
 * quiet side requests leave over. Tests hand its fetch to a stand as the platform's, so that what
 * the backend sends to a hosted service ends up here. It registers its own closing and therefore
 * has to be called while a test runs.
 */
async function hostedServices(answer: string) {
  const outside = await startModelServer({
    apiKey: "the right key",
    models: [{ id: "mistral-large" }],
    rules: [...quietSideRequests, { reply: [{ text: answer }] }],
  });
  onTestFinished(() => outside.close());
  return outside;
}

/**
 * A string has to be the whole name. Playwright ignores exact for a pattern, so patterns carry
 * their own anchors where these matter.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true });

/**
 * Needs the page to be at the settings of providers. The service is given as a pattern because its
 * button can hold a description after the name.
 */
async function startAdding(page: Page, service: RegExp): Promise<void> {
  await button(page, "Add provider").click();
  await button(page, service).click();
}

/**
 * Tries a wrong key first, which must be turned down with the dialog still open, then the one that
 * hostedServices accepts. Fill replaces what was in the field, so the first key leaves nothing
 * behind.
 */
async function addMistral(page: Page): Promise<void> {
  await startAdding(page, /^Mistral Mistral’s/);
  const key = page.getByLabel("API key");
  await key.fill("another key");
  await button(page, "Test connection").click();
  await page.getByText(/rejected the credentials/).waitFor();
  await key.fill("the right key");
  await button(page, "Test connection").click();
  await page.getByText(/^Connected · 1 model/).waitFor();
  // Inside the dialog, the button of this name saves the provider; before, it opened the dialog.
  await button(page, "Add provider").click();
  await page.getByText("Added Mistral").waitFor();
}

/**
 * Asks in a new chat with the given model and leaves the waiting for an answer to the caller. The
 * hash changes the route without a reload, so the page keeps its connection.
 */
async function ask(page: Page, model: string): Promise<void> {
  await page.evaluate("location.hash = '#/'");
  // An open settings dialog would lie over the chat and keep the clicks below from reaching it.
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The picker's button is named after the model chosen at that moment, which can be either of the
  // two.
  await button(page, /^(gpt-oss-120b|mistral-large)$/).click();
  await page.getByRole("menuitemradio", { name: model }).click();
  await page.getByRole("textbox", { name: "Message" }).fill("Hello?");
  await page.keyboard.press("Enter");
}

test(
  "a hosted service takes only its key, and a hidden model of it is not for all",
  patient,
  async () => {
    const outside = await hostedServices("Bonjour!");
    const here = await stand({ platform: { surface: "web", fetch: outside.fetch } });
    await invitePeople(here.backend, openWindow(here.backend, { token: here.signIn() }));
    const page = await open({ at: here, route: "/?settings=providers" });
    await addMistral(page);
    await ask(page, "mistral-large");
    await page.getByText("Bonjour!").waitFor();

    const other = openWindow(here.backend, { token: here.signIn("alan") });
    // Asks the backend anew at each call, as the other person and not as the admin, so the poll
    // below sees when the hidden model is gone for them.
    const offered = async () => (await other.call("models.list", {})).map(({ modelId }) => modelId);
    expect(await offered()).toContain("mistral-large");
    await page.evaluate("location.hash = '#/?settings=models'");
    await page.getByRole("switch", { name: "Show mistral-large in the model picker" }).click();
    await expect.poll(offered).not.toContain("mistral-large");
    // Hiding takes the model out of the picker but not out of the list: it still counts as
    // available.
    await page.getByText("0 enabled · 1 available").waitFor();
  },
);

test(
  "a provider that is lent by a code answers elsewhere until that is ended",
  patient,
  async () => {
    const relay = await RelayServer.start();
    onTestFinished(() => relay.close());
    const outside = await hostedServices("Bonjour, voisin!");
    // The second stand doesn't get the outside fetch. The answer can therefore reach Ben only
    // through the relay and Ada's stand, which holds the key.
    const [hers, his] = await Promise.all([
      stand({ relayUrl: relay.url, platform: { fetch: outside.fetch } }),
      stand({ relayUrl: relay.url }),
    ]);
    const ada = await open({ at: hers, route: "/?settings=providers" });
    await addMistral(ada);
    await button(ada, "Mistral options").click();
    await ada.getByRole("menuitem", { name: "Share…" }).click();
    await ada.getByLabel("Who is it for").fill("Ben");
    await button(ada, "Make code").click();
    // Read from the page as a person would copy it, before Done closes the dialog.
    const code = await ada.getByLabel("Share code").innerText();
    await button(ada, "Done").click();

    const ben = await open({ at: his, route: "/?settings=providers" });
    await startAdding(ben, /^Shared with you/);
    await ben.getByLabel("Share code").fill(code);
    await button(ben, "Redeem").click();
    await ben.getByText(/^Added Mistral/).waitFor();
    await ask(ben, "mistral-large");
    await ben.getByText("Bonjour, voisin!").waitFor();

    await button(ada, "End the share with Ben").click();
    // The first button names the person and asks again; this one confirms it.
    await button(ada, "End share").click();
    await ada.getByText("Ended", { exact: true }).waitFor();
    await ben.evaluate("location.hash = '#/?settings=providers'");
    await ben.getByText(/^Ended: /).waitFor();
  },
);

test("a sign-in to a plan ends with the dialog that it was begun in", patient, async () => {
  // GitHub is made to say that the person hasn't agreed yet, for as long as this rule stands. The
  // first sign-in can't succeed then, and leaving the dialog is what ends it.
  const notYet = {
    match: { route: "/login/oauth/access_token" },
    reply: [{ json: { error: "authorization_pending" } }],
  };
  const outside = await startModelServer({ rules: [notYet] });
  onTestFinished(() => outside.close());
  const here = await stand({ platform: { fetch: outside.fetch } });
  const page = await open({ at: here, route: "/?settings=providers" });
  const admin = openWindow(here.backend, { token: here.signIn() });
  await startAdding(page, /^GitHub Copilot/);
  await button(page, "Sign in with GitHub").click();
  await page.getByLabel("Your code").waitFor();
  await button(page, "Back").click();
  const status = () => admin.call("copilot.status", {});
  // Polled, because the backend may learn a moment later that the dialog was left. Both must be
  // false: nobody is signed in, and no attempt goes on in the background.
  await expect.poll(status).toEqual({ signedIn: false, signingIn: false });
  // With the rule gone, the server gives its own answer to the same route, and the second sign-in
  // goes through.
  outside.rules.replace([]);

  // Back led to the list of services, so the step that opens the dialog is left out here.
  await button(page, /^GitHub Copilot/).click();
  await button(page, "Sign in with GitHub").click();
  await page.getByText("Added GitHub Copilot").waitFor();
  await page.getByText(/^Signed in as scripted/).waitFor();
});

test(
  "a media provider whose models couldn’t be hidden is saved, and that is tried again",
  patient,
  async () => {
    const comfy = await startMediaServer(
      new ComfyUi({ choices: { checkpoints: ["art_xl.ckpt"] } }),
    );
    onTestFinished(() => comfy.close());
    const page = await open({ at: await stand(), route: "/" });
    await page.getByRole("textbox", { name: "Message" }).waitFor();
    // How many times saving a setting is still to fail. The first settings.set finds 1 and is
    // refused; the next finds 0 and goes through, as do later ones with numbers below that.
    let refusals = 1;
    await page.routeWebSocket(/api\/ws/, (socket) => {
      const server = socket.connectToServer();
      // Once a handler is set, Playwright no longer passes the page's messages on by itself, so
      // those that aren't refused are sent to the server here. What the server sends still reaches
      // the page unaided.
      socket.onMessage((message) => {
        const { id, method } = JSON.parse(String(message));
        const error = { code: -32000, message: "The disk is full." };
        if (method === "settings.set" && refusals-- > 0)
          socket.send(JSON.stringify({ jsonrpc: "2.0", id, error }));
        else server.send(message);
      });
    });
    // Routing applies to sockets that are opened after it was set up, and the page already had
    // one.
    await page.reload();
    await page.getByRole("textbox", { name: "Message" }).waitFor();
    await page.evaluate("location.hash = '#/?settings=image-providers'");
    await button(page, "Add image provider").click();
    await button(page, "ComfyUI").click();
    await page.getByLabel("Base URL").fill(comfy.url);
    await button(page, "Test connection").click();
    await page.getByRole("switch", { name: "Show art_xl to everyone" }).click();
    await button(page, "Add provider").click();
    await page.getByText("The disk is full.").waitFor();
    // The provider was saved before the setting failed, so the button now says "Save" and the
    // second press has to bring the hiding about. The switch at the end shows that it did.
    await button(page, "Save").click();
    await page.getByText("Added ComfyUI").waitFor();
    const shown = page.getByRole("switch", { name: "Show art_xl in the model picker" });
    await expect.poll(() => shown.isChecked()).toBe(false);
  },
);
