/*
 * Runs the browser pane against a real Chromium and a small local site, then checks the addresses
 * of workspace pages without a browser. In the first test, commands go in through `PaneGuests`,
 * and what comes back is read from the messages that the trial window recorded. Its steps build on
 * one another: each click or load starts from the page and history that the step before left. The
 * second test asks `WorkspacePages` directly, with a reader that echoes what it was asked for.
 */
import { rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import type { GuestState } from "@velmora/protocol/desktop-guest";
import { chromiumPath } from "@velmora/testkit/chromium";
import { expect, onTestFinished, test } from "vitest";
import { trialWindow } from "../main/trial-window.ts";
import { lastingProfile } from "../runtime/browser/browser-profile.ts";
import { FileReads } from "./file-reads.ts";
import { PaneBrowser } from "./pane-browser.ts";
import { PaneGuests } from "./pane-guests.ts";
import { WorkspacePages } from "./workspace-pages.ts";

const noKeys = { altKey: false, ctrlKey: false, metaKey: false, shiftKey: false };

/**
 * Serves the same kind of page for every path, and `/file` as a download. Port 0 lets the system
 * pick a free one. The server closes when the calling test ends.
 */
async function site(page: (path: string) => string): Promise<string> {
  const server = createServer((request, response) => {
    if (request.url === "/file") {
      response.setHeader("Content-Disposition", 'attachment; filename="notes.zip"');
    } else response.setHeader("Content-Type", "text/html");
    response.end(page(request.url ?? ""));
  });
  await new Promise<void>((resolve) => server.listen(0, resolve));
  onTestFinished(() => void server.close());
  return `http://localhost:${(server.address() as AddressInfo).port}`;
}

test.skipIf(!chromiumPath)(
  "the pane shows pages and lets them do little",
  {
    timeout: 60_000,
  },
  async () => {
    // Each link sits at a known height, 40 pixels apart, so that `click` can hit it by its row.
    const link = (row: number, href: string, more = "") =>
      `<a style="position:absolute;top:${row * 40}px;left:0" href="${href}" ${more}>link</a>`;
    // Filled in once the workspace's origin is known. The page is built anew for each request, so
    // later loads carry the real address.
    let foreignPage = "";
    const address = await site(
      (path) =>
        `<title>${path}</title>${link(0, "/next")}${link(1, "/popup", "target=_blank")}` +
        `${link(2, "/file")}${link(3, foreignPage)}`,
    );
    const window = trialWindow();
    // This sleep never ends, so no read can time out while the test is slow.
    const reads = new FileReads({ sleep: () => new Promise(() => {}) });
    const pages = new WorkspacePages(reads);
    const profileFolder = join(trialFolder(), "pane");
    const browser = new PaneBrowser({
      program: () => chromiumPath ?? null,
      env: process.env,
      profileFolder,
      pages,
    });
    // The browser must be closed before its profile is deleted, as it may still be writing there.
    onTestFinished(async () => {
      await browser.close();
      rmSync(lastingProfile(profileFolder).folder, { recursive: true, maxRetries: 5 });
    });
    const guests = new PaneGuests(browser);
    const origin = pages.origin(window, "shop");
    // Rewrites the workspace's address into the `http` form with the same grant in its host name,
    // which is what a website would have to link to.
    foreignPage = origin.replace(
      /^velmora-files:\/\/(\w+)\//,
      "http://$1-files-velmora.localhost/",
    );

    const sent = (channel: string) =>
      window.sent.filter(([name]) => name === channel).map(([, ...values]) => values);
    // The newest state that was sent; it is the second value after the channel.
    const state = () => sent("guest:state").at(-1)?.[1] as GuestState | undefined;
    const shows = (expected: Partial<GuestState>) =>
      expect.poll(state, { timeout: 15_000 }).toMatchObject({ loading: false, ...expected });

    const id = await guests.create(window, `${address}/one`);
    guests.command(window, { id, name: "resize", value: { width: 300, height: 200, scale: 2 } });
    await shows({ url: `${address}/one`, title: "/one", canGoBack: false, error: null });
    await expect.poll(() => sent("guest:frame").length, { timeout: 15_000 }).toBeGreaterThan(0);
    // Row 2 gives y = 92, which is 12 pixels into the link that starts at 80. The button counts as
    // held in `mousedown` and as let go in `mouseup`.
    const click = (row: number) => {
      const place = { ...noKeys, x: 5, y: row * 40 + 12, button: 0, detail: 1 };
      for (const type of ["mousedown", "mouseup"] as const) {
        const value = { ...place, type, buttons: type === "mousedown" ? 1 : 0 };
        guests.command(window, { id, name: "input", value });
      }
    };

    // A link for a new tab opens nothing in the pane: the window is told the address instead.
    click(1);
    await expect
      .poll(() => sent("browser:open"), { timeout: 15_000 })
      .toEqual([[{ webContentsId: id, url: `${address}/popup` }]]);
    click(2);
    await expect
      .poll(() => sent("browser:download-blocked"), { timeout: 15_000 })
      .toEqual([[{ webContentsId: id, filename: "notes.zip" }]]);
    click(0);
    await shows({ url: `${address}/next`, canGoBack: true });
    // A website leads to no workspace, even if it knew its address.
    const before = sent("guest:state").length;
    // The address is expected to stay the same, so the old state would pass at once. Waiting for
    // two more states makes sure that the click has had its effect.
    click(3);
    await expect
      .poll(() => sent("guest:state").length, { timeout: 15_000 })
      .toBeGreaterThanOrEqual(before + 2);
    await shows({ url: `${address}/next` });
    // Back leads to `/one`, so the refused page left no entry in the history.
    guests.command(window, { id, name: "back" });
    await shows({ url: `${address}/one` });
    expect(sent("browser:read-file")).toEqual([]);

    // The same workspace opens when the window itself asks for it. A path that ends in a slash
    // reads the folder's `index.html`.
    guests.command(window, { id, name: "load", value: `${origin}docs/` });
    await expect.poll(() => sent("browser:read-file"), { timeout: 15_000 }).toHaveLength(1);
    const [read] = sent("browser:read-file")[0] as [{ id: number }];
    expect(read).toMatchObject({ workspaceId: "shop", path: "docs/index.html" });
    // An answer with the right id but from another window must not count. If it did, the title
    // below would be the wrong one.
    reads.answer(trialWindow(), read.id, btoa("<title>another window's</title>"));
    reads.answer(window, read.id, btoa("<title>Shop</title>"));
    await shows({ url: `${origin}docs/`, title: "Shop" });

    guests.command(window, { id, name: "load", value: "http://localhost:9/" });
    // Only the start of the error is checked, not which one it is.
    await expect.poll(() => state()?.error, { timeout: 15_000 }).toMatch(/^ERR_/);
    await expect(guests.create(window, "file:///etc/passwd")).rejects.toThrow("can’t open");
  },
);

test("a workspace's pages stay within it, and end with their window", async () => {
  const window = trialWindow();
  const pages = new WorkspacePages({
    read: async (_, workspaceId, path) => Buffer.from(`${workspaceId}: ${path}`),
  });
  const origin = pages.origin(window, "w1");
  // The same window and workspace keep their origin, while another window gets its own for the
  // same workspace.
  expect(pages.origin(window, "w1")).toBe(origin);
  expect(pages.origin(trialWindow(), "w1")).not.toBe(origin);
  const [, grant] = /\/\/(\w+)\//.exec(origin) ?? [];
  const ask = async (path: string, method = "GET") => {
    const answer = await pages.handle(method, `http://${grant}-files-velmora.localhost${path}`);
    return [answer.status, answer.headers.get("content-type"), await answer.text()];
  };
  expect(await ask("/")).toEqual([200, "text/html", "w1: index.html"]);
  // `%20` becomes a space, the doubled slash becomes one, the query is dropped, and the type is
  // found although the ending is in capitals.
  expect(await ask("/a%20b//Page.HTML?x=1")).toEqual([200, "text/html", "w1: a b/Page.HTML"]);
  expect(await ask("/LICENSE")).toEqual([200, "application/octet-stream", "w1: LICENSE"]);
  // Refused are dot segments, slashes and backslashes hidden by encoding, a null character, a name
  // that starts with two dots, and an escape that can't be decoded.
  for (const path of ["/%2e%2e/x", "/a%2Fb", "/a%5Cb", "/%00", "/..notes", "/%zz", "/."]) {
    expect(await ask(path), path).toMatchObject([400, expect.anything(), "Bad path"]);
  }
  expect(await ask("/", "POST")).toMatchObject([405, expect.anything(), "Only reading"]);
  // The grant worked a moment ago, so the 404 comes from forgetting the window.
  pages.forget(window);
  expect(await ask("/")).toMatchObject([404, expect.anything(), "Not found"]);
});
