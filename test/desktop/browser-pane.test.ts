/*
 * Checks that pages opened by the agent appear beside the conversation and react to the mouse. A
 * scripted model turns two fixed prompts into Preview calls, one for a small local web server and
 * one for a file in the workspace. The server's list of requested addresses proves that a click
 * got through to the page. The second page is then closed, and its title has to vanish from the
 * window.
 */
import { mkdirSync, realpathSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { expect, onTestFinished, test } from "vitest";
import { TrialApp } from "./trial-app.ts";
import {
  canShowWindows,
  patience,
  setUpHere,
  trialDisplay,
  withCurrentBuild,
} from "./trial-desktop.ts";

withCurrentBuild();

/** A dev server with one large button; it tells which addresses were asked for. */
async function startSite(): Promise<{ url: string; asked: string[] }> {
  // The caller gets this same array, so requests that arrive later show up in it.
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url ?? "");
    response.setHeader("Content-Type", "text/html");
    // The button fills the whole page, so a click in the middle hits it whatever size the page is
    // shown at.
    response.end(`<title>Shop</title><style>body{margin:0;background:#2a6}</style>
      <button style="width:100vw;height:100vh;font-size:40px" onclick="fetch('/bought')">Buy</button>`);
  });
  // Port 0 lets the system pick a free one, which is known once the server listens; the address is
  // therefore read after this.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    // Connections that the browser keeps open would otherwise hold up the server's end.
    server.closeAllConnections();
    server.close();
  });
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, asked };
}

test.skipIf(!canShowWindows)(
  "pages that the agent opens can be used beside the conversation",
  { timeout: 200_000 },
  async () => {
    const site = await startSite();
    const preview = (page: string) => [{ call: "Preview", args: { page } }];
    // The rule without a match answers whatever the first two don't.
    const models = await startModelServer({
      rules: [
        { match: { last: "Show the shop" }, reply: preview(site.url) },
        { match: { last: "Show the file" }, reply: preview("about.html") },
        { reply: [{ text: "There it is." }] },
      ],
    });
    onTestFinished(() => models.close());
    const home = realpathSync(trialFolder());
    const folder = join(home, "shop");
    mkdirSync(folder);
    writeFileSync(join(folder, "about.html"), "<title>About us</title><h1>About</h1>");

    const app = new TrialApp(home, await trialDisplay());
    const page = app.page();
    // This saves the provider "own", so it has to come before a session that uses "own/scripted".
    await setUpHere(app, models.url("openai-compatible"));
    const workspace = await app.call("workspaces.addLocal", { path: folder });
    const session = await app.call("sessions.create", {
      mode: "code",
      workspaceId: workspace.id,
      model: "own/scripted",
    });
    await page.evaluate(`location.hash = "#/code/${session.id}"`);
    // A piece of script, not an element: each use looks the field up again, so it survives the
    // page drawing a new one.
    const box = `document.querySelector("#code-transcript-${session.id} textarea")`;
    const ask = async (text: string) => {
      await expect.poll(() => page.evaluate(`${box} !== null`), patience).toBe(true);
      await page.evaluate(`${box}.focus()`);
      await page.type(text);
      // The first message waits until the page knows its model.
      const sends = async () => {
        await page.enter();
        return page.evaluate(`${box}.value`);
      };
      // The text is typed once, but Enter is pressed again until the field is empty, which is the
      // sign that the message was taken.
      await expect.poll(sends, patience).toBe("");
    };

    await ask("Show the shop");
    // Upper and lower case count here, so the prompt "Show the shop" doesn't satisfy this; the
    // page's title does.
    await page.shows("Shop");
    // The page is drawn on a canvas, so its button can't be found in the window's document and is
    // clicked by position. A canvas at x 800 with a width of 400 is clicked at x 1000.
    const clickThePage = async () => {
      const canvas = `(() => {
        const { x, y, width, height } = document.querySelector("canvas").getBoundingClientRect();
        return { x: x + width / 2, y: y + height / 2 };
      })()`;
      const place = await page.evaluate<{ x: number; y: number }>(canvas);
      for (const type of ["mousePressed", "mouseReleased"]) {
        const press = { type, ...place, button: "left", clickCount: 1 };
        await page.send("Input.dispatchMouseEvent", press);
      }
      return site.asked;
    };
    // Early clicks may come before the page can take them, so clicking is repeated until the
    // request arrives.
    await expect.poll(clickThePage, patience).toContain("/bought");

    await ask("Show the file");
    await page.shows("About us");
    await page.click("Close About us");
    await expect
      .poll(() => page.evaluate("document.body.innerText"), patience)
      .not.toContain("About us");
  },
);
