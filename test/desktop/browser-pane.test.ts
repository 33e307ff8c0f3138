import { mkdirSync, realpathSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { trialFolder } from "@velmora/core/trial-folder";
import { chromiumPath } from "@velmora/testkit/chromium";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { hasTrialDisplay, openTrialDisplay } from "@velmora/testkit/trial-display";
import { beforeAll, expect, onTestFinished, test } from "vitest";
import { buildRunner } from "../../packages/runner/scripts/build.ts";
import { TrialApp } from "./trial-app.ts";

beforeAll(async () => {
  await import("../../ui/build/build.ts");
  await buildRunner(fileURLToPath(new URL("../../packages/runner/dist", import.meta.url)));
}, 120_000);

const patience = { timeout: 60_000, interval: 100 };

/** A dev server with one large button; it tells which addresses were asked for. */
async function startSite(): Promise<{ url: string; asked: string[] }> {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url ?? "");
    response.setHeader("Content-Type", "text/html");
    response.end(`<title>Shop</title><style>body{margin:0;background:#2a6}</style>
      <button style="width:100vw;height:100vh;font-size:40px" onclick="fetch('/bought')">Buy</button>`);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, asked };
}

test.skipIf(!chromiumPath || !hasTrialDisplay)(
  "pages that the agent opens can be used beside the conversation",
  { timeout: 200_000 },
  async () => {
    const site = await startSite();
    const preview = (page: string) => [{ call: "Preview", args: { page } }];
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
    const display = await openTrialDisplay("1600x1000");
    onTestFinished(display.close);

    const app = new TrialApp(home, display.DISPLAY);
    const page = app.page();
    await page.click("Run on this computer");
    await page.shows("What should Velmora call you?");
    await page.type("Mara");
    await page.enter();
    await page.shows("Mara");
    await app.call("providers.save", {
      id: "own",
      type: "openai-compatible",
      name: "Own",
      baseUrl: models.url("openai-compatible"),
    });
    const workspace = await app.call("workspaces.addLocal", { path: folder });
    const session = await app.call("sessions.create", {
      mode: "code",
      workspaceId: workspace.id,
      model: "own/scripted",
    });
    await page.evaluate(`location.hash = "#/code/${session.id}"`);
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
      await expect.poll(sends, patience).toBe("");
    };

    await ask("Show the shop");
    await page.shows("Shop");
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
    await expect.poll(clickThePage, patience).toContain("/bought");

    await ask("Show the file");
    await page.shows("About us");
    await page.click("Close About us");
    await expect
      .poll(() => page.evaluate("document.body.innerText"), patience)
      .not.toContain("About us");
  },
);
