/*
 * Measures a first visit to a server's page in a real browser: the compressed size of its scripts
 * and styles, and the time until a field can be seen. withSignIn starts a server and a browser for
 * each figure and closes both afterwards. The time is also taken for a nearly empty page in the
 * same browser, so that the ratio shows what the page itself adds.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { gzipSync } from "node:zlib";
import type { Browser } from "playwright-core";
import { startBrowser } from "../test/stand/browser.ts";
import { startStand } from "../test/stand/stand.ts";
import type { Figure } from "./figure.ts";

const RUNS = 9;

/** What a person waits for who opens a server's page for the first time. */
export const figures: readonly Figure[] = [
  {
    name: "window: first load, compressed",
    unit: "kB",
    aim: 350,
    better: "lower",
    measure: () =>
      withSignIn(async (browser, address) => ({ value: await size(browser, address) })),
  },
  {
    name: "window: until the sign-in can be used",
    unit: "ms",
    better: "lower",
    measure: () =>
      withSignIn(async (browser, address) => {
        const value = await time(browser, address);
        return { value, ratio: value / (await withEmptyPage((empty) => time(browser, empty))) };
      }),
  },
];

async function withSignIn<Result>(
  measure: (browser: Browser, address: string) => Promise<Result>,
): Promise<Result> {
  const [stand, browser] = await Promise.all([startStand({ past: "none" }), startBrowser()]);
  try {
    return await measure(browser, stand.origin);
  } finally {
    await browser.close();
    await stand.close();
  }
}

/** A page that holds nothing but a field to type into, as the sign-in does. */
async function withEmptyPage<Result>(measure: (address: string) => Promise<Result>) {
  const server = createServer((_, response) => {
    response
      .setHeader("Content-Type", "text/html")
      .end("<!doctype html><title>Empty</title><input>");
  });
  // Port 0 lets the system choose, so the address can be read only after "listening".
  await once(server.listen(0, "127.0.0.1"), "listening");
  try {
    return await measure(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  } finally {
    server.close();
  }
}

/** The median of several first visits, each with an empty cache. */
async function time(browser: Browser, address: string): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    // A page made directly from the browser gets a context of its own, so nothing cached by an
    // earlier run is used.
    const page = await browser.newPage();
    const start = performance.now();
    // "commit" returns as soon as the document begins to load, so the wait for the field decides
    // when the clock stops.
    await page.goto(address, { waitUntil: "commit" });
    await page.locator("input").first().waitFor();
    times.push(performance.now() - start);
    await page.close();
  }
  // Of nine sorted times this is index 4, with four on either side; an even RUNS would give the
  // upper middle one.
  return times.sort((a, b) => a - b)[RUNS >> 1] ?? 0;
}

/** Scripts and styles; fonts come later and the page doesn't wait for them. */
async function size(browser: Browser, address: string): Promise<number> {
  const page = await browser.newPage();
  const bodies: Promise<Buffer>[] = [];
  // Listens before the visit begins, so that no early response is missed.
  page.on("response", (response) => {
    if (["script", "stylesheet"].includes(response.request().resourceType()))
      bodies.push(response.body());
  });
  await page.goto(address, { waitUntil: "networkidle" });
  await page.locator("input").first().waitFor();
  // Compresses each body by itself, so the figure doesn't depend on how the server sent it. Bodies
  // of 200,000 and 50,000 compressed bytes give 250 kB.
  const sizes = (await Promise.all(bodies)).map((body) => gzipSync(body).length);
  return sizes.reduce((sum, one) => sum + one, 0) / 1000;
}
