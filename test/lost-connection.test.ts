/*
 * Restarts the backend under an open page, once as a server's page and once as a desktop window.
 * The name is changed after the restart, so the new greeting can appear only if the page has
 * connected again by itself.
 */
import { expect, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();

/** Where it is about noon, whenever the test runs: at night, people aren't greeted by their names. */
function noonTimezone(): string {
  // At 15:00 UTC this gives "Etc/GMT+3", where it is 12:00: in these zone names, plus means behind
  // UTC. Midnight gives "Etc/GMT-12", which is noon as well.
  const hours = new Date().getUTCHours() - 12;
  return `Etc/GMT${hours < 0 ? "-" : "+"}${Math.abs(hours)}`;
}

test.each([
  ["a server's page", false],
  ["a desktop window", true],
])(
  "%s comes back with its backend, and shows what happened meanwhile",
  async (_name, desktop) => {
    const here = await stand({ desktop });
    const page = await open({ at: here, timezoneId: noonTimezone() });
    const greets = (name: string) => page.getByRole("heading", { name }).waitFor();
    await greets("Ada Lovelace");

    await here.stop();
    await here.start();
    const window = openWindow(here.backend, { token: here.signIn() });
    await window.call("account.update", { name: "Countess Ada" });
    await greets("Countess Ada");
    window.close();
    expect(await page.getByRole("alert").count()).toBe(0);
  },
  90_000,
);
