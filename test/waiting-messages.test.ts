/*
 * Sends two messages while a reply is still running, then stops it and expects both texts back in
 * the message box.
 */
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { hasBrowser } from "./stand/browser.ts";
import { inBrowser } from "./stand/in-browser.ts";

const { open, stand } = inBrowser();

test.skipIf(!hasBrowser)(
  "stopping gives back every message that waited",
  { timeout: 60_000 },
  async () => {
    const at = await stand();
    // The reply pauses for an hour, far beyond the test's timeout, so it can't finish by itself
    // and release the messages.
    at.models.rules.replace([
      ...quietSideRequests,
      { reply: [{ text: "Once upon a time" }, { wait: 3_600_000 }] },
    ]);
    const page = await open({ at });
    const box = page.getByRole("textbox", { name: "Message" });
    await box.fill("Tell me a story");
    await box.press("Enter");
    await page.getByText("Once upon a time").waitFor();
    for (const [index, text] of ["About a cat", "And a dog"].entries()) {
      await box.fill(text);
      await box.press("Enter");
      // Message number `index` is queued once that many buttons plus one exist; waiting for it
      // keeps the order certain.
      await page.getByRole("button", { name: "Send now" }).nth(index).waitFor();
    }

    await page.getByRole("button", { name: "Stop" }).click();
    await page.getByRole("button", { name: "Send now" }).first().waitFor({ state: "detached" });
    await expect.poll(() => box.inputValue()).toBe("About a cat\nAnd a dog");
  },
);
