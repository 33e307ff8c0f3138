/*
 * Follows one conversation under two limits: a provider that reports 95% of its monthly allowance
 * as spent, and a daily token limit that a single reply nearly reaches. The provider, limit and
 * session are set up over RPC, and the rest happens in the page. There the notices are dismissed,
 * the details opened and another limit chosen for the ring, and a reload shows what was
 * remembered.
 */
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { hasBrowser } from "./stand/browser.ts";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { open, stand } = inBrowser();

const about = "people see what a conversation takes before it runs out";
test.skipIf(!hasBrowser)(about, { timeout: 90_000 }, async () => {
  const at = await stand();
  const budget = { usage_percentage: 95, reset_at: "2126-01-01T00:00:00Z" };
  // The scripted reply reports 30,000 tokens in and 10 out, together about 83% of the 36,000 a day
  // set below.
  at.models.rules.replace([
    { match: { route: "/v1/billing/budget" }, reply: [{ json: { vibe_budget: budget } }] },
    ...quietSideRequests,
    { reply: [{ text: "Hello!" }, { usage: { input: 30_000, output: 10 } }] },
  ]);
  const window = openWindow(at.backend, { token: at.signIn() });
  await window.call("providers.save", {
    id: "vibe",
    type: "mistral-vibe",
    name: "Our plan",
    baseUrl: at.models.url("mistral"),
    apiKey: "a-key",
  });
  await window.call("settings.set", { path: ["limits", "tokensPerDay"], value: 36_000 });
  const { id } = await window.call("sessions.create", { mode: "code", model: "vibe/qwen3-8b" });

  const page = await open({ at, route: `/code/${id}` });
  const box = page.getByRole("textbox", { name: "Message" });
  const spent = page.getByText(/^You’ve used 95% of your Mistral Vibe monthly allowance\. Resets/);
  await spent.waitFor();
  await box.fill("Hello?");
  await box.press("Enter");
  await page.getByText("Hello!").waitFor();
  await page.getByRole("button", { name: "Usage" }).waitFor();
  const dismiss = page.getByRole("button", { name: "Dismiss" });
  // Playwright refuses to click a locator that matches several elements, hence `first()` while
  // more than one notice can show. The second click takes the one that is left.
  await dismiss.first().click();
  await dismiss.click();
  await dismiss.waitFor({ state: "detached" });

  const ring = page.getByRole("button", { name: /% used$/ });
  await ring.click();
  const details = page.getByRole("dialog", { name: "Context window" });
  await details.getByRole("button", { name: "Show the breakdown" }).click();
  await details.getByRole("row", { name: /^Free space/ }).waitFor();
  await details.getByRole("progressbar", { name: "Monthly allowance" }).waitFor();
  // A left click opens the details, a right click the menu that chooses which limit the ring
  // shows.
  await ring.click({ button: "right" });
  await page.getByRole("menuitemradio", { name: "Monthly allowance" }).click();
  await page.reload();
  await page.getByRole("button", { name: "Monthly allowance: 95% used" }).waitFor();
  // `count` doesn't wait, so the ring's new label is awaited first; it shows that the reloaded
  // page has its usage data.
  expect(await spent.count()).toBe(0);
});
