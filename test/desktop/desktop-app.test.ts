/*
 * Works the real app through two long stories. In the first, the chats stay on this computer, and
 * the app has to survive later starts, a killed backend and a crashed page before its last window
 * ends it. In the second, it signs in to a web server and lends it the folder it was started with.
 * Several TrialApp instances share one home folder, which is how a later start meets the running
 * app or finds what an earlier one kept. Each step builds on the state the previous one left, such
 * as the open chat.
 */
import { spawnSync } from "node:child_process";
import { mkdirSync, realpathSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { freePort } from "@velmora/testkit/free-port";
import { wavFile } from "@velmora/testkit/media-files";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { expect, onTestFinished, test } from "vitest";
import { startWebServer } from "../web-server.ts";
import { TrialApp } from "./trial-app.ts";
import {
  canShowWindows,
  patience,
  setUpHere,
  trialDisplay,
  withCurrentBuild,
} from "./trial-desktop.ts";

/**
 * Asks ps for the direct children of a process and picks the first whose command line contains the
 * name.
 */
function childNamed(parent: number, name: string): number | undefined {
  const { stdout } = spawnSync("ps", ["-o", "pid=,args=", "--ppid", String(parent)]);
  const line = stdout
    .toString()
    .split("\n")
    .find((each) => each.includes(name));
  // The line begins with the process id, and parsing stops at the first character that is no
  // digit: " 4242 Velmora Backend" gives 4242.
  return line === undefined ? undefined : Number.parseInt(line, 10);
}

withCurrentBuild();

test.skipIf(!canShowWindows)(
  "the app leads from its first window to a first answer, and lives on",
  {
    timeout: 300_000,
  },
  async () => {
    // With no match condition, this rule answers both "Hi" and "Hi again".
    const models = await startModelServer({
      rules: [{ reply: [{ text: "Hello from the model!" }] }],
    });
    onTestFinished(() => models.close());
    const home = realpathSync(trialFolder());
    const display = await trialDisplay();
    const app = new TrialApp(home, display);
    const page = app.page();

    await setUpHere(app, models.url("openai-compatible"));
    await page.focus("textarea, [contenteditable]");
    await page.type("Hi");
    await page.enter();
    await page.shows("Hello from the model!");

    // A later start comes forward in this one, and brings what it was started with.
    const again = async (...args: string[]) => {
      // The same home folder makes this a second start of the same app. It must end by itself with
      // code 0 while the first one runs on.
      expect(await new TrialApp(home, display, args).ended()).toBe(0);
    };
    await again();
    await expect.poll(() => app.log(), patience).toContain("opened again");
    await again("velmora://join/#v1.abc");
    const hash = () => page.evaluate<string>("location.hash");
    await expect.poll(hash, patience).toBe("#/join/v1.abc");
    await again("velmora://elsewhere");
    // A link the app has no place for must not open another window either.
    expect(await app.windows()).toBe(1);

    // The open window outlives its backend.
    await page.evaluate("window.isSamePage = true");
    // Changing the hash doesn't load the document anew, so the mark set above stays.
    await page.evaluate("location.hash = '#/'");
    const backendOf = () => childNamed(app.pid, "Velmora Backend");
    const backend = backendOf();
    process.kill(backend ?? 0, "SIGKILL");
    // A moment without any backend also counts as different here. The poll of app.info below is
    // what waits until a new one answers.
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
    // The mark is still there, so the page went on with the new backend without being reloaded.
    expect(await page.evaluate("window.isSamePage")).toBe(true);

    // A page that crashes comes back by itself.
    void page.send("Page.crash", {}).catch(() => {});
    await expect.poll(() => app.log(), patience).toContain("page gone: crashed");
    await page.shows("Hello from the model!");
    // Here the mark must be gone: the crash ended the old document, and the chat is shown by a new
    // one.
    expect(await page.evaluate("window.isSamePage")).toBeUndefined();

    // A stored file plays, and from any place.
    const { blob } = await app.call("files.upload", {
      name: "hum.wav",
      mime: "audio/wav",
      dataBase64: wavFile(60).toString("base64"),
    });
    // Jumps to second 45 once the length is known, and settles with the position reached. A sound
    // that can't be loaded rejects, which fails the test with the player's own message.
    const heard = `new Promise((resolve, reject) => {
    const sound = new Audio(velmoraDesktop.addresses.blobs + "${blob}");
    sound.onerror = () => reject(new Error(sound.error.message));
    sound.onseeked = () => resolve(sound.currentTime);
    sound.onloadedmetadata = () => { sound.currentTime = 45; };
  })`;
    expect(await page.evaluate(heard)).toBe(45);
    // Both ends of a range are included, so 8-11 asks for four bytes. In a WAV file these are the
    // letters "WAVE", after "RIFF" and the four bytes of the size.
    const part = `fetch(velmoraDesktop.addresses.blobs + "${blob}", { headers: { Range: "bytes=8-11" } })
    .then(async (answer) => [answer.status, answer.headers.get("Content-Range"), await answer.text()])`;
    expect(await page.evaluate(part)).toEqual([
      206,
      expect.stringMatching(/^bytes 8-11\//),
      "WAVE",
    ]);

    // Another window is on its own; the last one to close ends the app.
    const [, session] = /#\/chat\/([\w-]+)/.exec(await hash()) ?? [];
    await page.evaluate(`velmoraDesktop.openWindow("#/chat/${session}?solo=1")`);
    await app.page(1).shows("Hello from the model!");
    // An address that may not have its own window is refused, and the count below shows that none
    // was opened.
    await expect(page.evaluate("velmoraDesktop.openWindow('#/settings')")).rejects.toThrow();
    expect(await app.windows()).toBe(2);
    await page.shortcut("w");
    await expect.poll(() => app.windows(), patience).toBe(1);
    // Windows keep their number after others close, so the second one is still 1 though it is the
    // last one open.
    await app.page(1).shortcut("w");
    expect(await app.ended()).toBe(0);
    // Without the m flag, $ matches at the end of the whole text, so quitting has to be the last
    // thing logged.
    expect(app.log().trimEnd()).toMatch(/ quitting$/);
  },
);

test.skipIf(!canShowWindows)(
  "the app works on a server, and lends it a folder",
  {
    timeout: 300_000,
  },
  async () => {
    const home = realpathSync(trialFolder());
    const [folder, data] = [join(home, "shop"), join(home, "server")];
    mkdirSync(folder);
    writeFileSync(join(folder, "notes.md"), "Buy milk\n");
    const port = await freePort();
    const server = await startWebServer(data, port);
    onTestFinished(() => server.close());
    const account = { username: "ada", name: "Ada", password: "a long password" };
    await server.backend.accounts.setup(account, { clientKind: "web" });

    const display = await trialDisplay();
    // The folder is handed over before anybody is signed in, so the app has to remember it through
    // the whole connection dialogue.
    const app = new TrialApp(home, display, [folder]);
    const page = app.page();
    await page.click("Connect to a server");
    await page.shows("Server URL");
    // Nothing is expected to answer on port 1, which brings up the error before the right address
    // is tried.
    await page.type("127.0.0.1:1");
    await page.enter();
    await page.shows("No Velmora server answered at 127.0.0.1:1");
    // Selects the failed address, so that the next typing replaces it instead of adding to it.
    await page.evaluate("document.activeElement.select()");
    await page.type(`127.0.0.1:${port}`);
    await page.enter();
    await page.shows("Username");
    await page.type(account.username);
    await page.focus("input[type=password]");
    await page.type(account.password);
    await page.enter();

    // What the app was started with is there as soon as somebody is signed in.
    await expect
      .poll(() => page.evaluate("location.hash"), patience)
      .toMatch(/^#\/code\?workspace=/);
    const [workspace] = await app.call("workspaces.list", {});
    const read = { workspaceId: workspace?.id ?? "", path: "notes.md" };
    expect(await app.call("workspaces.readFile", read)).toMatchObject({ content: "Buy milk\n" });
    app.kill("SIGTERM");
    // A process ended by the signal itself would give null, so 0 shows that the app handled
    // SIGTERM and left in order.
    expect(await app.ended()).toBe(0);

    // Started without the folder and without signing in: the name appears from what the first
    // start kept in the home folder.
    const later = new TrialApp(home, display);
    await later.page().shows("Ada");
    await later.page().shortcut("q");
    expect(await later.ended()).toBe(0);
  },
);
