import { spawnSync } from "node:child_process";
import { realpathSync } from "node:fs";
import { trialFolder } from "@velmora/core/trial-folder";
import { chromiumPath } from "@velmora/testkit/chromium";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { expect, onTestFinished, test } from "vitest";
import { TrialApp } from "./trial-app.ts";
import { trialDisplay } from "./trial-display.ts";

function childNamed(parent: number, name: string): number | undefined {
  const { stdout } = spawnSync("ps", ["-o", "pid=,args=", "--ppid", String(parent)]);
  const line = stdout
    .toString()
    .split("\n")
    .find((each) => each.includes(name));
  return line === undefined ? undefined : Number.parseInt(line, 10);
}

const patience = { timeout: 60_000, interval: 100 };

test.skipIf(!chromiumPath)(
  "the app leads from its first window to a first answer, and lives on",
  {
    timeout: 300_000,
  },
  async () => {
    const models = await startModelServer({
      rules: [{ reply: [{ text: "Hello from the model!" }] }],
    });
    onTestFinished(() => models.close());
    const home = realpathSync(trialFolder());
    const display = await trialDisplay();
    const app = new TrialApp(home, display);
    const page = app.page();

    await page.shows("Where should Velmora keep your chats?");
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
    await page.shows("scripted");
    await page.focus("textarea, [contenteditable]");
    await page.type("Hi");
    await page.enter();
    await page.shows("Hello from the model!");

    // A later start comes forward in this one, and brings what it was started with.
    const again = async (...args: string[]) => {
      expect(await new TrialApp(home, display, args).ended()).toBe(0);
    };
    await again();
    await expect.poll(() => app.log(), patience).toContain("opened again");
    await again("velmora://join/#v1.abc");
    const hash = () => page.evaluate<string>("location.hash");
    await expect.poll(hash, patience).toBe("#/join/v1.abc");
    await again("velmora://elsewhere");
    expect(await app.windows()).toBe(1);

    // The open window outlives its backend.
    await page.evaluate("window.isSamePage = true");
    await page.evaluate("location.hash = '#/'");
    const backendOf = () => childNamed(app.pid, "Velmora Backend");
    const backend = backendOf();
    process.kill(backend ?? 0, "SIGKILL");
    await expect.poll(backendOf, patience).not.toBe(backend);
    await page.shows("Mara");
    await expect
      .poll(
        () =>
          app.call("app.info", {}).then(
            () => true,
            () => false,
          ),
        patience,
      )
      .toBe(true);
    await page.focus("textarea, [contenteditable]");
    await page.type("Hi again");
    await page.enter();
    await page.shows("Hello from the model!");
    expect(await page.evaluate("window.isSamePage")).toBe(true);

    // A page that crashes comes back by itself.
    void page.send("Page.crash", {}).catch(() => {});
    await expect.poll(() => app.log(), patience).toContain("page gone: crashed");
    await page.shows("Hello from the model!");
    expect(await page.evaluate("window.isSamePage")).toBeUndefined();

    // Another window is on its own; the last one to close ends the app.
    const [, session] = /#\/chat\/([\w-]+)/.exec(await hash()) ?? [];
    await page.evaluate(`velmoraDesktop.openWindow("#/chat/${session}?solo=1")`);
    await app.page(1).shows("Hello from the model!");
    await expect(page.evaluate("velmoraDesktop.openWindow('#/settings')")).rejects.toThrow();
    expect(await app.windows()).toBe(2);
    await page.shortcut("w");
    await expect.poll(() => app.windows(), patience).toBe(1);
    await app.page(1).shortcut("w");
    expect(await app.ended()).toBe(0);
    expect(app.log().trimEnd()).toMatch(/ quitting$/);
  },
);
