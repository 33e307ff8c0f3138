import { expect, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();

test("people ask beside a chat, close it, and find it again", { timeout: 60_000 }, async () => {
  const at = await stand();
  at.models.rules.replace([{ reply: [{ text: "Rye rises faster." }] }]);
  const window = openWindow(at.backend, { token: at.signIn() });
  const { id } = await window.call("sessions.create", { mode: "chat" });
  const page = await open({ at, route: `/chat/${id}` });
  const message = page.getByRole("textbox", { name: "Message" });
  await message.fill("/btw ");
  await message.press("Enter");
  const beside = page.getByRole("region", { name: "Side chat", exact: true });
  await beside.getByText("It reads, and changes nothing.").waitFor();
  await beside.getByRole("textbox", { name: "Message" }).fill("And with rye?");
  await page.keyboard.press("Enter");
  await beside.getByText("Rye rises faster.").waitFor();
  expect((await window.call("sessions.subscribe", { id })).messages).toEqual([]);

  await page.reload();
  await beside.getByText("Rye rises faster.").waitFor();
  await beside.getByRole("button", { name: /^Close (?!Side chat$)/ }).click();
  await beside.waitFor({ state: "detached" });
  await expect.poll(() => window.call("sideChats.list", { sessionId: id })).toEqual([]);
  window.close();
});
