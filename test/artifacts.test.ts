/*
 * Has a scripted model make two artifacts, one in a chat and one in a Code session, and then looks
 * for both in the gallery. The conversations run over RPC until they are idle, and the browser
 * opens after that, so the gallery has both from the start. Deleting one conversation at the end
 * shows which artifacts go with it.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { followSession } from "./follow-session.ts";
import { hasBrowser } from "./stand/browser.ts";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { open, stand } = inBrowser();

const about = "what the assistant built is found again, and goes with its conversation";
test.skipIf(!hasBrowser)(about, { timeout: 90_000 }, async () => {
  const at = await stand();
  const feastPlan = {
    identifier: "feast",
    type: "markdown",
    title: "Feast",
    content: "Bread and soup",
  };
  const folder = trialFolder();
  writeFileSync(join(folder, "boat.md"), "One mast");
  // The feast carries its content in the call, while the boat names a file that already lies in
  // the workspace folder. The last rule has no match and so answers the turn that follows a tool's
  // result.
  at.models.rules.replace([
    ...quietSideRequests,
    {
      match: { last: "Plan a feast" },
      reply: [{ call: "artifact", args: { command: "create", ...feastPlan } }],
    },
    {
      match: { last: "Plan a boat" },
      reply: [{ call: "artifact", args: { file_path: "boat.md" } }],
    },
    { reply: [{ text: "Done." }] },
  ]);
  const window = openWindow(at.backend, { token: at.signIn() });
  const model = "local/gpt-oss-120b";
  const ask = async (text: string, where: { mode: "chat" | "code"; workspaceId?: string }) => {
    const { id } = await window.call("sessions.create", { ...where, model });
    // The session is followed before the message is sent, so that the end of a quick answer can't
    // be missed.
    const { idle } = await followSession(window, id);
    await window.call("chat.send", { sessionId: id, parts: [{ type: "text", text }] });
    await idle();
    return id;
  };
  const feast = await ask("Plan a feast", { mode: "chat" });
  const { id: workspaceId } = await window.call("workspaces.addLocal", { path: folder });
  await ask("Plan a boat", { mode: "code", workspaceId });

  const page = await open({ at, route: "/artifacts" });
  const gallery = page.getByRole("list", { name: "Artifacts" });
  const card = (name: string) => gallery.getByRole("link", { name });
  // What models write runs in a frame of its own.
  const shown = page.frameLocator('iframe[title="Artifact preview"]');
  await card("boat.md").click();
  await shown.getByText("One mast").waitFor();
  await page.goBack();
  await card("Feast").click();
  await shown.getByText("Bread and soup").waitFor();
  await page.goBack();

  // Neither artifact is an SVG, so this filter must come up empty, while the markdown one counts
  // as a document.
  await page.getByRole("button", { name: "SVG" }).click();
  await page.getByText("No SVG artifacts yet.").waitFor();
  await page.getByRole("button", { name: "Document" }).click();
  await card("Feast").waitFor();
  await window.call("sessions.delete", { id: feast });
  // The open page must drop the card by itself, as nothing reloads it after the deletion.
  await card("Feast").waitFor({ state: "detached" });
  expect(await card("boat.md").count()).toBe(1);
});
