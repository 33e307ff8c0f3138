/*
 * Follows a file and a conversation through two edits and back again. A scripted model changes
 * "Hello World" to "Hello Ada" and then to "Hello Bob", one message each. The rewind dialog first
 * restores the file alone, and then the file together with the conversation. The steps build on
 * each other, since each check expects the content that the step before it left on disk.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { hasBrowser } from "./stand/browser.ts";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { open, stand } = inBrowser();

const edit = (from: string, to: string) => [
  { call: "Edit", args: { file_path: "hello.txt", old_string: from, new_string: to } },
];

test.skipIf(!hasBrowser)(
  "a person goes back to before a message",
  { timeout: 90_000 },
  async () => {
    const at = await stand();
    // "Greet Ada" leads to a read, whose result holds "World" and so leads to the first edit.
    // "Greet Bob" goes straight to its edit, and the last rule ends both turns.
    at.models.rules.replace([
      ...quietSideRequests,
      { match: { last: "Greet Ada" }, reply: [{ call: "Read", args: { file_path: "hello.txt" } }] },
      { match: { last: "World" }, reply: edit("World", "Ada") },
      { match: { last: "Greet Bob" }, reply: edit("Ada", "Bob") },
      { reply: [{ text: "Done." }] },
    ]);
    const folder = trialFolder();
    const file = join(folder, "hello.txt");
    writeFileSync(file, "Hello World");
    const window = openWindow(at.backend, { token: at.signIn() });
    const model = "local/gpt-oss-120b";
    const { id: workspaceId } = await window.call("workspaces.addLocal", { path: folder });
    const { id } = await window.call("sessions.create", { mode: "code", workspaceId, model });
    // Edits are accepted without a question, so no card holds up the turns.
    await window.call("sessions.update", { id, permissionMode: "acceptEdits" });

    const page = await open({ at, route: `/code/${id}` });
    const box = page.getByRole("textbox", { name: "Message" });
    const dialog = page.getByRole("dialog", { name: "Rewind" });
    const run = async (command: string) => {
      await box.fill(command);
      await box.press("Enter");
    };
    await run("/rewind");
    await dialog.getByText("Nothing to rewind yet").waitFor();
    await page.keyboard.press("Escape");
    await dialog.waitFor({ state: "detached" });
    for (const [index, name] of ["Ada", "Bob"].entries()) {
      await run(`Greet ${name}`);
      await page.getByText("Done.").nth(index).waitFor();
      // The text can be there before the turn is over; the Stop button goes when it has ended.
      await page.getByRole("button", { name: "Stop" }).waitFor({ state: "detached" });
      expect(readFileSync(file, "utf8")).toBe(`Hello ${name}`);
    }

    await run("/rewind");
    // Two messages give two choices, so the /rewind commands themselves don't count, and the
    // newest message is chosen beforehand.
    expect(await dialog.getByRole("radio").count()).toBe(2);
    expect(await dialog.getByRole("radio", { name: /Greet Bob/ }).isChecked()).toBe(true);
    await dialog.getByRole("button", { name: "Restore code", exact: true }).click();
    await page.getByText("Restored 1 file").waitFor();
    await dialog.waitFor({ state: "detached" });
    // Restoring brings back what the file held before the chosen message, here "Hello Ada" from
    // before "Greet Bob". The conversation stays, so nothing returns to the message box.
    expect(readFileSync(file, "utf8")).toBe("Hello Ada");
    expect(await box.inputValue()).toBe("");

    await page.getByText("Greet Ada").hover();
    // The first of these buttons belongs to the oldest message, "Greet Ada".
    await page.getByRole("button", { name: "Rewind to here" }).first().click();
    expect(await dialog.getByRole("radio", { name: /Greet Ada/ }).isChecked()).toBe(true);
    await dialog.getByRole("button", { name: "Restore code and conversation" }).click();
    await page.getByText("Restored 1 file and the conversation").waitFor();
    await page.getByText("Greet Bob").waitFor({ state: "detached" });
    expect(readFileSync(file, "utf8")).toBe("Hello World");
    expect(await box.inputValue()).toBe("Greet Ada");
    await dialog.waitFor({ state: "detached" });
    // Typing goes to whatever has the focus, so the "!" shows that the closed dialog gave it back
    // to the message box, with the caret at the end.
    await page.keyboard.type("!");
    expect(await box.inputValue()).toBe("Greet Ada!");
  },
);
