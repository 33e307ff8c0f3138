/** What admins of a server decide for everybody, and how people notice. */
import { trialUpdater } from "@velmora/core/updates/trial-updater";
import { expect, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();
/**
 * Two minutes, since each test starts a backend and drives real pages.
 */
const patient = { timeout: 120_000 };

test("an invited person is limited, and told when they reach the limit", patient, async () => {
  const here = await stand({ platform: { surface: "web" } });
  const admin = await open({ at: here, route: "/?settings=users" });
  // Names match in part and in any case unless `exact` is set, so "Limits" would also find "Edit
  // the limits of Bob".
  const press = (name: string) => admin.getByRole("button", { name, exact: true }).click();
  await press("Create invite code");
  await press("Create code");
  const code = await admin.getByRole("textbox", { name: "Invite code" }).inputValue();
  await press("Done");

  // Bob starts without an account, in the same stand as the admin, so that each sees what the
  // other does.
  const bob = await open({ at: here, person: null });
  await bob.getByRole("button", { name: "I have a code" }).click();
  await bob.getByLabel("Invite code").fill(code);
  await bob.keyboard.press("Enter");
  await bob.getByLabel("Full name").fill("Bob");
  await bob.getByLabel("Username").fill("bob");
  await bob.getByLabel("Password").fill("long enough");
  await bob.keyboard.press("Enter");
  const say = async (text: string) => {
    await bob.getByRole("textbox", { name: "Message" }).fill(text);
    await bob.keyboard.press("Enter");
  };
  await say("Good morning");
  await bob.getByText("scripted model").waitFor();
  // What an answer took is known at its end.
  await bob.getByRole("button", { name: "Stop" }).waitFor({ state: "detached" });

  await press("Limits");
  const everyones = admin.getByRole("textbox", { name: "Tokens per person per day" });
  // A comma is taken only where it groups thousands: "0,1" is refused, "1,000" counts as 1000.
  await everyones.fill("0,1");
  await admin.getByText("Enter a whole number like 500000").waitFor();
  await everyones.fill("1,000");
  // Bob's first answer has already used up the new limit, so it holds at once, before he writes
  // again.
  await admin.getByRole("row", { name: "Bob" }).getByText("At limit").waitFor();
  await say("And good evening");
  await bob.getByText("You’ve reached your limit of 1,000 tokens (tokens per day).").waitFor();
  await bob.getByRole("button", { name: "See your usage" }).click();
  await bob.getByText(/^Limit reached\. It lifts at/).waitFor();

  await press("Edit the limits of Bob");
  // Lifts the limit for Bob alone; the one for everybody stays at 1,000.
  await admin.getByRole("switch", { name: "No limits for this person" }).click();
  await press("Save");
  await admin.getByRole("row", { name: "Bob" }).getByText("Exempt").waitFor();
  await bob.getByRole("button", { name: "Close" }).click();
  await say("Good night, then");
  // The message sent at the limit got no answer, so the second one on the page belongs to this
  // message.
  await bob.getByText("scripted model").nth(1).waitFor();

  await press("Activity");
  const log = admin.getByRole("table", { name: "Activity" });
  await log.getByText("Changed limits.tokensPerDay").waitFor();
  // The admin changed the limit, so that entry goes once the list is narrowed to Bob, and his own
  // stays.
  await admin.getByRole("textbox", { name: "Person" }).fill("bob");
  await log.getByText("Changed limits.tokensPerDay").waitFor({ state: "detached" });
  await log.getByText("bob created an account with an invite").waitFor();
});

test("an admin updates the server and sees how far it is", patient, async () => {
  const { updater, env } = await trialUpdater();
  const here = await stand({ platform: { surface: "web", env, serverUpdates: undefined } });
  const window = openWindow(here.backend, { token: here.signIn() });
  // Turned off before a newer version appears, so the server doesn't order the update by itself
  // and the button does.
  await window.call("settings.set", { path: ["server", "autoUpdate"], value: false });
  window.close();
  updater.newest.stable = "99.0.0";
  const page = await open({ at: here, route: "/?settings=server" });
  await page.getByText("Velmora 99.0.0 is available.").waitFor();
  await page.getByRole("button", { name: "Update now" }).click();
  await page.getByRole("button", { name: "Updating…" }).waitFor();
  // The page shows these figures as they are given, with a million bytes to the MB.
  const progress = { done: 51_000_000, total: 120_000_000, percent: 42, unpacking: false };
  updater.job = { state: "pulling", progress };
  await page.getByText("Downloading the new version… 42% · 51 MB of 120 MB").waitFor();
  updater.job = { state: "failed", message: "No disk space" };
  await page.getByText("The last update failed: No disk space").waitFor();
  // After a failure the button is back, so the admin can try again.
  await page.getByRole("button", { name: "Update now" }).waitFor();
  // One click made one order; the changes of `job` since then added none.
  expect(updater.orders).toHaveLength(1);
});
