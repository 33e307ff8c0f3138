/** An admin giving sessions tools from elsewhere. */
import { join } from "node:path";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { Rule } from "@velmora/testkit/model-server/script";
import { ToolServer } from "@velmora/testkit/tool-server/tool-server";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();
const patient = { timeout: 120_000 };

/** The model has a tool say something, and then tells what came of it. */
const sayWith = (connector: string): Rule[] => [
  {
    match: { kind: "chat", last: "Greet the tools" },
    reply: [{ call: `mcp__${connector}__say`, args: { text: "Hello from afar" } }],
  },
  { match: { kind: "chat" }, reply: [{ text: "They said hello." }] },
];

/**
 * Walks through the dialog that all custom connectors share and leaves the fields that differ, an
 * address or a command, to `fill`. It returns once the tools are listed, so a caller can rely on
 * the connector having answered.
 */
async function addCustom(page: Page, name: string, fill: () => Promise<void>): Promise<void> {
  await page.getByRole("button", { name: "Add connector" }).click();
  // The name matches by substring, so more than one dialog may fit; the last one in the document
  // is taken.
  const dialog = page.getByRole("dialog", { name: "Add", exact: false }).last();
  await dialog.getByRole("button", { name: "Custom" }).click();
  await page.getByRole("textbox", { name: "Name", exact: true }).fill(name);
  await fill();
  await page
    .getByRole("dialog", { name: "Add a custom connector" })
    .getByRole("button", { name: "Add connector" })
    .click();
  await page.getByRole("list", { name: `Tools of ${name}` }).waitFor();
}

/**
 * Expects a rule from `sayWith` to be in place: the message it sends is the one those rules wait
 * for. The tool call stops for approval, and the model's closing words appear only after it has
 * been allowed.
 */
async function useInChat(page: Page): Promise<void> {
  // Changing the hash routes within the running app and closes the settings without loading the
  // page again.
  await page.evaluate("location.hash = '#/'");
  await page.getByRole("dialog", { name: "Settings" }).waitFor({ state: "detached" });
  const message = page.getByRole("textbox", { name: "Message" });
  await message.fill("Greet the tools");
  await message.press("Enter");
  await page.getByRole("button", { name: "Allow once" }).click();
  await page.getByText("They said hello.").waitFor();
}

test("a service is signed in to, used in a chat, and goes with its rules", patient, async () => {
  const tools = await ToolServer.start({ signIn: true });
  onTestFinished(() => tools.close());
  const here = await stand({ platform: { surface: "web" } });
  // The name has to equal the one typed into the form below, because the model calls the tool as
  // `mcp__notes__say`.
  here.models.rules.replace(sayWith("notes"));
  const page = await open({ at: here, route: "/?settings=connectors" });
  // Listening starts before the form is sent, as the popup could otherwise open unheard. The
  // promise isn't awaited here, since nothing has been clicked yet that would open it.
  const signInPage = page.waitForEvent("popup", { timeout: 60_000 });
  await addCustom(page, "notes", async () => {
    await page.getByRole("textbox", { name: "URL" }).fill(tools.url);
    await page.getByRole("switch", { name: "Sign in with OAuth" }).click();
  });
  const tab = await signInPage;
  await tab.getByText("Signed in").waitFor();
  // A page behind another tab hardly draws.
  await tab.close();
  await page.getByRole("button", { name: "Test connection" }).click();
  await page.getByText("· 7 tools").waitFor();

  await useInChat(page);

  await page.evaluate("location.hash = '#/?settings=connectors'");
  await page.getByRole("button", { name: "notes", exact: true }).click();
  const whenSay = page.getByRole("group", { name: "When say may run" });
  // Blocking one tool is stored as a deny rule under its full name, which the poll below looks
  // for.
  await whenSay.getByRole("button", { name: "Block" }).click();
  const admin = openWindow(here.backend, { token: here.signIn() });
  // Settings are fetched anew at each poll, through a second connection, so this sees what the
  // backend has stored and not what the page shows.
  const denied = async () =>
    ((await admin.call("settings.get", {})).effective as SettingsSchema).permissions.deny;
  await expect.poll(denied).toEqual(["mcp__notes__say"]);
  await page.getByRole("button", { name: "notes options" }).click();
  await page.getByRole("menuitem", { name: "Remove" }).click();
  await page.getByRole("button", { name: "Remove" }).click();
  await page.getByText("No connectors yet.").waitFor();
  // Removing the connector must take its deny rule along, or a later connector of the same name
  // would start out with a blocked tool.
  await expect.poll(denied).toEqual([]);
});

test("a program of this computer becomes a connector of the desktop app", patient, async () => {
  const here = await stand({ desktop: true });
  here.models.rules.replace(sayWith("local"));
  const page = await open({ at: here, route: "/?settings=connectors" });
  await addCustom(page, "local", async () => {
    await page.getByRole("button", { name: "stdio" }).click();
    // The running Node binary is given by its full path, so the command doesn't depend on what the
    // search path holds.
    await page.getByRole("textbox", { name: "Command" }).fill(process.execPath);
    // The path is built from this file's folder, so it holds whatever directory the tests are
    // started from.
    const program = join(import.meta.dirname, "../packages/testkit/src/tool-server/main.ts");
    await page.getByRole("textbox", { name: "Arguments" }).fill(program);
  });
  await useInChat(page);
});
