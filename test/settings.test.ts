/** People looking for a setting, and changing it. */
import { freePort } from "@velmora/testkit/free-port";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";

const { stand, open } = inBrowser();
const patient = { timeout: 90_000 };

/**
 * Gives undefined while the page has set no theme, so a poll on it just goes on.
 */
const theme = (page: Page) => page.evaluate("document.documentElement.dataset.theme");

test(
  "a setting is found by what it does, and its change shows in every window",
  patient,
  async () => {
    const here = await stand({ platform: { surface: "web" } });
    // The second window prefers light, so a dark theme there can't come from its browser's own
    // preference.
    const [page, other] = [
      await open({ at: here }),
      await open({ at: here, colorScheme: "light" }),
    ];
    await page.evaluate("location.hash = '#/?settings=privacy'");
    const search = page.getByRole("combobox", { name: "Search settings" });

    await search.fill("frontmatter");
    // An exact count: a new setting that also matches this word changes it.
    await expect.poll(() => page.getByRole("option").count()).toBe(4);
    // This Escape may only end the search, since the same box is filled again next. The one at the
    // end of the test closes the dialog.
    await search.press("Escape");
    await search.fill("dark mode");
    await search.press("Enter");
    const row = page.locator('[data-setting-row="appearance.theme"]');
    // `and` asks for one element that is both this row and flashing, so a flash on another row
    // isn't enough.
    await row.and(page.locator("[data-flash]")).waitFor();
    await expect.poll(() => page.url()).not.toContain("row=");
    // Without `exact`, any button with "dark" somewhere in its name would match.
    await page.getByRole("button", { name: "Dark", exact: true }).click();
    await expect.poll(() => theme(page)).toBe("dark");
    await expect.poll(() => theme(other)).toBe("dark");

    await page.keyboard.press("Escape");
    await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
  },
);

test("what was typed last is kept when the settings close", patient, async () => {
  const here = await stand({ platform: { surface: "web" } });
  const page = await open({ at: here, route: "/?settings=capabilities" });
  await page.getByRole("combobox", { name: "Search engine" }).click();
  await page.getByRole("option", { name: "SearXNG (your own)" }).click();
  await page.getByRole("textbox", { name: "SearXNG URL" }).fill("http://10.0.0.9:8080");
  // Nothing but this key follows the typing, neither Enter nor a click elsewhere, so closing
  // itself has to save the address.
  await page.keyboard.press("Escape");
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
  // Going back opens the settings again, and the value is then read from a newly drawn field.
  await page.goBack();
  const address = page.getByRole("textbox", { name: "SearXNG URL" });
  // Polled, because the field may be drawn before its saved value arrives.
  await expect.poll(() => address.inputValue()).toBe("http://10.0.0.9:8080");
});

test("a shortcut is changed by pressing it, unless its keys are taken", patient, async () => {
  const page = await open({ route: "/?settings=shortcuts" });
  await page.getByRole("button", { name: "Change the shortcut for Search" }).click();
  await page.keyboard.press("Control+b");
  await page.getByText("Ctrl+B already does “Show or hide the sidebar”.").waitFor();
  // Pressed without a new click on the button: after a refusal the row must still be listening for
  // keys.
  await page.keyboard.press("Control+Shift+k");
  await page.getByText("Default:").waitFor();
  await page.getByRole("button", { name: "Reset all" }).click();
  // "Default:" stands beside a changed shortcut, so its going shows that the reset took hold.
  await page.getByText("Default:").waitFor({ state: "detached" });
});

test("a computer is shared on its network with a password of its own", patient, async () => {
  const here = await stand({ desktop: true, platform: { share: { uiDir: null } } });
  const page = await open({ at: here, route: "/?settings=connection" });
  const share = page.getByRole("switch", { name: "Let other devices use Velmora here" });
  await share.click();
  const port = page.getByLabel("Port", { exact: true });
  await page.getByLabel("Password").fill("correct horse battery");
  // Just a port out of range. The refused form must keep its password, as only the port is filled
  // in again.
  await port.fill("80");
  await page.getByRole("button", { name: "Share", exact: true }).click();
  await page.getByText("Choose a port from 1024 to 65535.").waitFor();
  await port.fill(String(await freePort()));
  await page.getByRole("button", { name: "Share", exact: true }).click();
  await page.getByText("No device is signed in.").waitFor();
  // Turning sharing on took a form and a second button, but turning it off takes only the switch.
  await share.click();
  await page.getByText("Velmora is no longer shared on your network.").waitFor();
});
