import { APP } from "@velmora/protocol/app";
import type { Browser, BrowserContextOptions, Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished } from "vitest";
import { startBrowser } from "./browser.ts";
import { type Stand, type StandOptions, startStand } from "./stand.ts";

export interface OpenOptions extends BrowserContextOptions {
  /** Where the app opens, after the address's `#`. */
  readonly route?: string;
  /** Who is signed in; null for nobody. By default the admin. */
  readonly person?: string | null;
  /** By default the stand of the test. */
  readonly at?: Stand;
}

/**
 * For test files that work the page as people do: one browser for all tests of the file.
 *
 *     const { stand, open } = inBrowser();
 *     test("…", async () => {
 *       const page = await open({ route: "/projects" });
 *       await page.getByRole("button", { name: "New project" }).click();
 */
export function inBrowser() {
  let browser: Browser | undefined;
  beforeAll(async () => {
    browser = await startBrowser();
  }, 60_000);
  afterAll(() => browser?.close());

  /** Serves a system of its own until the test ends; by default with nobody in it but the admin. */
  const stand = async (options: StandOptions = {}): Promise<Stand> => {
    const started = await startStand({ past: "none", ...options });
    onTestFinished(() => started.close());
    return started;
  };

  /** A browser of its own, with its page; what fails in the page fails the test. */
  const open = async ({ route = "/", person, at, ...options }: OpenOptions = {}): Promise<Page> => {
    const { origin, signIn } = at ?? (await stand());
    if (!browser) throw new Error("Call inBrowser at the top of the test file.");
    const context = await browser.newContext({ reducedMotion: "reduce", ...options });
    onTestFinished(() => context.close());
    // Before the test's own limit, so that it tells what it waited for.
    context.setDefaultTimeout(12_000);
    if (person !== null) {
      await context.addCookies([{ name: APP.cookie, value: signIn(person), url: origin }]);
    }
    const page = await context.newPage();
    const failures: string[] = [];
    page.on("pageerror", (error) => failures.push(error.message));
    onTestFinished(() => expect(failures).toEqual([]));
    await page.goto(`${origin}/#${route}`);
    return page;
  };
  return { stand, open };
}
