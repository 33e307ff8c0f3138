/** An admin letting people in. */
import { expect, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";

const { stand, open } = inBrowser();
const patient = { timeout: 90_000 };

test("an admin adds a person, changes their account and invites others", patient, async () => {
  const here = await stand({ platform: { surface: "web" } });
  const page = await open({ at: here, route: "/?settings=users" });
  // Without exact, a name matches any button that contains it, in whatever case, and a click fails
  // when two buttons match.
  const button = (name: string) => page.getByRole("button", { name, exact: true });

  await button("Add user").click();
  const form = page.getByRole("dialog", { name: "Add user" });
  await form.getByRole("textbox", { name: "Full name" }).fill("Ana Brandt");
  // Each character here is in the list that the message names, but the leading dash is still
  // refused and the form stays open for another try.
  await form.getByRole("textbox", { name: "Username" }).fill("-ana");
  await page.keyboard.press("Enter");
  await form.getByText("2–32 characters: letters, digits, dot, dash or underscore").waitFor();
  // Outer spaces and capitals don't stop the form from being accepted.
  await form.getByRole("textbox", { name: "Username" }).fill("  Ana.B ");
  await page.keyboard.press("Enter");
  await page.getByRole("dialog", { name: "Ana Brandt can sign in now" }).waitFor();
  const password = page.getByRole("textbox", { name: "Temporary password" });
  expect(await password.inputValue()).not.toBe("");
  await button("Done").click();

  const row = page.getByRole("row", { name: "ana.b" });
  // The search stays within the row, since the dialog just closed used the same words.
  await row.getByText("Temporary password").waitFor();
  await row.getByRole("button", { name: "Ana Brandt options" }).click();
  await page.getByRole("menuitem", { name: "Disable" }).click();
  await row.getByText("Disabled").waitFor();

  await button("Create invite code").click();
  await button("Create code").click();
  const code = await page.getByRole("textbox", { name: "Invite code" }).inputValue();
  expect(code).toMatch(/^(\w{4}-){3}\w{4}$/);
  await page.getByText(`On the sign-in screen of ${here.origin} they choose`).waitFor();
  await button("Done").click();
  // An open code is listed by its last group alone: ABCD-EFGH-JKLM-NPQR would be revoked by the
  // button that ends in NPQR.
  await button(`Revoke ••••-••••-••••-${code.slice(-4)}`).click();
  await page.getByText("No open invite codes.").waitFor();
});
