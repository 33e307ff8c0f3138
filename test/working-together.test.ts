/** People on computers of their own who work in one session, over a relay. */
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, realpathSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { RelayServer } from "@velmora/testkit/relay-server/relay-server";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();

/** Ada's Code session in a repository, and Ben's computer. */
async function twoComputers() {
  // The relay has to run first, because both stands receive its address when their backends are
  // created.
  const relay = await RelayServer.start();
  onTestFinished(() => relay.close());
  const here = { desktop: true, relayUrl: relay.url };
  const [hers, his] = await Promise.all([stand(here), stand(here)]);
  const ben = openWindow(his.backend, { token: his.signIn() });
  // Both stands start with the same admin name, so his is changed; otherwise the two people
  // couldn't be told apart in the session.
  await ben.call("account.update", { name: "Ben" });
  ben.close();

  const root = join(realpathSync(trialFolder()), "bakery");
  mkdirSync(root);
  writeFileSync(join(root, "bread.txt"), "rye\n");
  const git = (...args: string[]) => execFileSync("git", args, { cwd: root, encoding: "utf8" });
  git("init", "--quiet", "--initial-branch=main");
  // An identity in the repository's own settings lets the commit succeed on a computer where git
  // has none.
  git("config", "user.name", "Ada");
  git("config", "user.email", "ada@example.org");
  git("add", ".");
  // A working tree for a track needs a commit to start from.
  git("commit", "--quiet", "-m", "Bread");

  const ada = openWindow(hers.backend, { token: hers.signIn() });
  const { id: workspaceId } = await ada.call("workspaces.addLocal", { path: root });
  const { id } = await ada.call("sessions.create", {
    ...({ mode: "code", model: "local/gpt-oss-120b", permissionMode: "acceptEdits" } as const),
    workspaceId,
  });
  ada.close();
  return { relay, hers, his, root, git, route: `/code/${id}` };
}

/**
 * Without `exact`, a text would match any part of a name regardless of case, and "Co-op" would
 * also find "Start co-op". For a regular expression the option has no effect.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true });

async function write(page: Page, text: string): Promise<void> {
  // `fill` also focuses the box, which is where the key press then lands.
  await page.getByRole("textbox", { name: "Message" }).fill(text);
  await page.keyboard.press("Enter");
}

const options = ["Plum", "Apple"].map((label) => ({ label, description: "" }));
const question = { question: "Which cake?", header: "Cake", multiSelect: false, options };

test("two people meet in a session, talk, and merge what a track made", async () => {
  const { hers, his, root, git, route } = await twoComputers();
  const addCake = { file_path: "cake.txt", content: "plum\n" };
  // "Add a cake" is answered with a call that writes cake.txt, the file looked for after the
  // merge. "Ask me" brings up the cake question, and "Which bread" gets a plain text.
  hers.models.rules.replace([
    ...quietSideRequests,
    { match: { last: "Add a cake", use: 1 }, reply: [{ call: "Write", args: addCake }] },
    { match: { last: "Ask me" }, reply: [{ call: "AskUser", args: { questions: [question] } }] },
    { match: { last: "Which bread" }, reply: [{ text: "Rye, by the list." }] },
    { reply: [{ text: "Done." }] },
  ]);
  const permissions = ["clipboard-read", "clipboard-write"];
  const ada = await open({ at: hers, route, permissions });
  await button(ada, "Co-op").click();
  await button(ada, "Start co-op").click();
  await button(ada, "Copy invite link").click();
  // The changed label is awaited before the clipboard is read, which could otherwise still hold
  // something older.
  await button(ada, "Copied").waitFor();
  const link = String(await ada.evaluate("navigator.clipboard.readText()"));

  // Only the part after "#" is taken, so that Ben opens the invitation in his own app: a link
  // ending in "#abc" leads to `/join/abc`.
  const ben = await open({ at: his, route: `/join/${link.split("#")[1]}` });
  // Two whole systems and an agent in a working tree of its own share the machine.
  for (const page of [ada, ben]) page.setDefaultTimeout(40_000);
  await button(ben, "Join").click();
  const emoji = ben.getByRole("img", { name: "Fingerprint:" });
  const knock = ada.getByRole("region", { name: "Ben wants to join" });
  const fingerprint = await emoji.getAttribute("aria-label");
  // The fingerprint is the accessible name of the emoji picture. Both people must see the same one
  // before Ada lets Ben in.
  expect(await knock.getByRole("img").getAttribute("aria-label")).toBe(fingerprint);
  await button(ada, "Let in").click();
  await ada.keyboard.press("Escape");

  await button(ben, /^Co-op: .*you/).waitFor();
  // Typing key by key, without Enter, makes the typing notice appear at Ada's. The `fill` inside
  // `write` then replaces this beginning.
  await ben.getByRole("textbox", { name: "Message" }).pressSequentially("Which");
  await ada.getByText("Ben is typing…").waitFor();
  await write(ben, "Which bread?");
  await ada.getByText("Rye, by the list.").waitFor();
  await ben.getByText("Rye, by the list.").hover();
  await button(ben, "React").last().click();
  await button(ben, "🎉").click();
  await button(ada, "🎉 1: Ben").waitFor();

  // The host answers for everybody, and so does whom the host trusts.
  const answer = async (person: Page) => {
    await person.getByText("Plum").click();
    await button(person, "Submit").click();
  };
  await write(ben, "Ask me");
  // Ben asked, but he isn't trusted yet, so he is told to wait and Ada answers.
  await ben.getByText("Waiting for Ada Lovelace to approve").waitFor();
  await answer(ada);
  await ben.getByText("Done.").waitFor();
  await button(ada, /^Co-op:/).click();
  await button(ada, "More for Ben").click();
  await ada.getByRole("menuitemcheckbox", { name: "Trust with approvals" }).click();
  await ada.keyboard.press("Escape");
  await ada.keyboard.press("Escape");
  // Now the roles are swapped: Ada asks, and Ben, just trusted with approvals, answers for her.
  await write(ada, "Ask me");
  await answer(ben);
  // Index 1 means the second "Done."; the first is left from the round before and would match at
  // once.
  await ada.getByText("Done.").nth(1).waitFor();

  // The co-op has to outlast a reload of the host's page, with Ben still in it.
  await ada.reload();
  await button(ada, "Co-op: you, Ben").waitFor();
  await button(ben, /^Co-op:/).click();
  await button(ben, "Start a track…").click();
  await ben.getByRole("textbox", { name: "The track’s task" }).fill("Add a cake");
  await button(ben, "Start track").click();
  const track = (page: Page) => page.getByRole("listitem", { name: "Ben’s track: Add a cake" });
  await track(ben).getByText("You · Ready to merge").waitFor();
  // `count` looks only once, so it comes after the wait for "Ready to merge". By then a merge
  // button would be there if a guest had one.
  expect(await button(ben, "Merge").count()).toBe(0);
  await button(ada, /^Co-op:/).click();
  await button(ada, "View changes").click();
  await ada.getByRole("dialog", { name: "Changes in" }).getByText("plum").waitFor();
  await button(ada, "Close").last().click();
  await button(ada, "Merge").click();
  await track(ben).getByText("You · Merged").waitFor();
  // The merge has to reach the folder on Ada's disk, not just the page. Ben's view says "Merged"
  // before the file is read.
  expect(readFileSync(join(root, "cake.txt"), "utf8")).toBe("plum\n");

  await button(ada, "End co-op").click();
  // The button in the confirmation has the same name as the one that opened it, so the search is
  // limited to the dialog.
  await ada.getByRole("alertdialog").getByRole("button", { name: "End co-op" }).click();
  await ben.getByRole("status").getByText("Co-op ended.").waitFor();
  // Git prints one line for each working tree, the main one included, so a single line means that
  // the track's tree is gone. The filter drops the empty piece after the last line break, and
  // polling allows for a removal that finishes after the notice.
  await expect.poll(() => git("worktree", "list").split("\n").filter(Boolean)).toHaveLength(1);
}, 240_000);
