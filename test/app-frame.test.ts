/*
 * Drives the app's sidebar, command palette, menus and split view in a real browser, and skips its
 * tests where there is none. Sessions are made over a window's RPC calls before a page opens on
 * them, so the tests spend their clicks and keys on what they are about. A step that changes
 * something is followed by a wait for an element or by a polled URL, since the page updates on its
 * own time. The URL doubles as evidence: the route lives in its hash, and the tests read it to see
 * what is open.
 */
import { expect, test } from "vitest";
import { hasBrowser } from "./stand/browser.ts";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { open, stand } = inBrowser();

/** A stand with these Code sessions, the last one the newest. */
async function withSessions(...titles: readonly string[]) {
  const at = await stand();
  const window = openWindow(at.backend, { token: at.signIn() });
  // The calls are awaited one after the other because the order of creation is what makes the last
  // title the newest; sent together, they could arrive in any order.
  for (const title of titles) {
    const { id } = await window.call("sessions.create", { mode: "code" });
    await window.call("sessions.update", { id, title });
  }
  return { at, window, page: await open({ at, route: "/code" }) };
}

test.skipIf(!hasBrowser)("a session's menu does what it says, by pointer and by key", async () => {
  const { page } = await withSessions("Tides", "Boats");
  // A locator is looked up again at each use, so the row is found afresh after pinning or renaming
  // has redrawn the list.
  const row = (name: string) => page.getByRole("link", { name });
  const menuOf = (name: string) => row(name).click({ button: "right" });

  await menuOf("Tides");
  await page.getByRole("menuitem", { name: "Pin" }).click();
  await page.getByRole("region", { name: "Pinned" }).getByRole("link", { name: "Tides" }).waitFor();

  await row("Boats").focus();
  // From a focused row, one Tab has to land on its menu button, or Enter would open the session
  // instead of the menu.
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  // The letter pressed next belongs to the menu, so the menu must be there first; otherwise the
  // key would go to whatever had the focus.
  await page.getByRole("menu").waitFor();
  await page.keyboard.press("r");
  await page.getByLabel("Title").fill("Sloops");
  await page.keyboard.press("Enter");
  await row("Sloops").waitFor();

  await menuOf("Sloops");
  await page.getByRole("menuitem", { name: "Move to group" }).click();
  await page.getByRole("menuitem", { name: "New group…" }).click();
  await page.getByLabel("Group name").fill("Harbour");
  await page.keyboard.press("Enter");
  // The dialog has to be gone before the sidebar behind it can be clicked.
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "View options for sessions" }).click();
  await page.getByRole("menuitem", { name: "Group by" }).click();
  await page.getByRole("menuitemradio", { name: "Custom groups" }).click();
  const group = page.getByRole("region", { name: "Harbour" });
  await group.getByRole("link", { name: "Sloops" }).waitFor();

  await menuOf("Sloops");
  // The letter does not delete at once: a button still has to confirm it, and the row leaves after
  // that.
  await page.keyboard.press("d");
  await page.getByRole("button", { name: "Delete" }).click();
  await row("Sloops").waitFor({ state: "detached" });
});

test.skipIf(!hasBrowser)("a chat is found and gone on with by keyboard alone", async () => {
  const at = await stand();
  const window = openWindow(at.backend, { token: at.signIn() });
  for (const title of ["Tides", "Boats"]) {
    const { id } = await window.call("sessions.create", { mode: "chat" });
    await window.call("sessions.update", { id, title });
  }
  const page = await open({ at });
  // The `:focus` in the selector makes this a check of where the keyboard is: waiting for it fails
  // if the box is merely visible.
  const writing = page.locator('textarea[aria-label="Message"]:focus');
  await page.getByRole("textbox").click();
  await page.keyboard.press("Control+k");
  // Leaving the palette without a choice must hand the focus back to the message box as well.
  await page.getByRole("combobox").press("Escape");
  await writing.waitFor();
  for (const title of ["Tides", "Boats"]) {
    await page.keyboard.press("Control+k");
    await page.getByRole("combobox").fill(title);
    // Enter takes the option that is selected at that moment, so the filter must have settled on
    // this title first.
    await page.getByRole("option", { name: title, selected: true }).waitFor();
    await page.keyboard.press("Enter");
    await page.getByRole("button", { name: title, exact: true }).waitFor();
    await writing.waitFor();
  }
});

test.skipIf(!hasBrowser)("shortcuts reach everything, also from the message box", async () => {
  const at = await stand();
  const page = await open({ at });
  await page.getByRole("textbox").click();
  await page.keyboard.press("Control+k");
  // These keys go to whatever has the focus, so they reach the palette only if the shortcut moved
  // the focus out of the message box.
  await page.keyboard.type("sett");
  await page.keyboard.press("Enter");
  await page.getByRole("dialog", { name: "Settings" }).waitFor();
  await page.keyboard.press("Escape");

  const sidebar = page.getByRole("navigation", { name: "Sidebar" });
  await page.keyboard.press("Control+b");
  await sidebar.waitFor({ state: "detached" });
  // The closed sidebar has to survive a reload, which is why the button to open it is expected
  // right after.
  await page.reload();
  await page.getByRole("button", { name: "Open sidebar" }).click();
  await sidebar.waitFor();

  await page.keyboard.press("Control+Shift+n");
  // Routing happens after the key press returns, so the URL is polled and not read once.
  await expect.poll(() => page.url()).toContain("temporary");
  await page.keyboard.press("Control+n");
  await expect.poll(() => page.url()).not.toContain("temporary");
  await page.keyboard.press("F1");
  await page.getByRole("dialog").waitFor();
});

test.skipIf(!hasBrowser)("a narrow window has the sidebar in a drawer", async () => {
  const { at } = await withSessions("Tides");
  // The page that `withSessions` opened is left aside for a narrow one; `tap` throws in a context
  // without `hasTouch`.
  const page = await open({ at, viewport: { width: 390, height: 800 }, hasTouch: true });
  const drawer = page.getByRole("dialog", { name: "Sidebar" });
  await page.getByRole("button", { name: "Open sidebar" }).tap();
  await drawer.getByRole("button", { name: "Code", exact: true }).tap();
  await drawer.getByRole("link", { name: "Tides" }).tap();
  await drawer.waitFor({ state: "detached" });
  expect(page.url()).toContain("#/code/");
});

test.skipIf(!hasBrowser)("sessions stand side by side, and stay so", async () => {
  const { page } = await withSessions("Tides", "Boats", "Wind");
  const cells = () => new URL(page.url()).hash;
  await page.getByRole("link", { name: "Tides" }).click();
  // One session open means an id and no query, as in `#/code/a`.
  await expect.poll(cells).toMatch(/^#\/code\/[\w-]+$/);
  await page.getByRole("link", { name: "Boats" }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Open in" }).click();
  await page.getByRole("menuitem", { name: "Split view" }).click();
  await expect.poll(cells).toMatch(/\?split=[\w-]+$/);
  const before = cells();
  await page.getByRole("link", { name: "Wind" }).click();
  await expect.poll(cells).not.toBe(before);
  // With `#/code/a?split=b` before, a click on a third session may give `#/code/a?split=c`: the
  // part before the question mark stays, so the new session took the second place.
  expect(cells().split("?")[0]).toBe(before.split("?")[0]);
  await page.goBack();
  // Going back restores the earlier pair whole, so replacing a session in the split made a history
  // entry.
  await expect.poll(cells).toBe(before);
});
