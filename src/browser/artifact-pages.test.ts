/*
 * Starts the server on a folder made for the test and checks over real HTTP which paths it serves,
 * with which type and policy, and how it refuses the rest.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { request } from "node:http";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, onTestFinished, test } from "vitest";
import { startArtifactPages } from "./artifact-pages.ts";

test("the side panel gets the pages that run artifacts, and nothing else", async () => {
  const folder = trialFolder();
  await mkdir(join(folder, "assets/inner"), { recursive: true });
  for (const file of [
    "index.html",
    "inline-visual.html",
    "assets/a b.woff2",
    "assets/inner/x.js",
  ]) {
    await writeFile(join(folder, file), file);
  }
  const pages = await startArtifactPages(folder);
  onTestFinished(() => pages.close());
  const ask = (path: string, method = "GET", host = new URL(pages.base).host) =>
    new Promise((done, fail) => {
      const { hostname, port } = new URL(pages.base);
      request({ hostname, port, path, method, headers: { host } }, (answer) => {
        // The body has to be drained, or "end" wouldn't come.
        answer.resume();
        // Keeps the first directive alone, so the test doesn't hang on the rest of the policy.
        const policy = answer.headers["content-security-policy"]?.toString().split(";", 1)[0];
        answer.on("end", () => done([answer.statusCode, answer.headers["content-type"], policy]));
      })
        .on("error", fail)
        .end();
    });
  expect(await ask("/inline-visual.html?x")).toEqual([
    200,
    "text/html; charset=utf-8",
    "sandbox allow-scripts",
  ]);
  expect(await ask("/assets/a%20b.woff2", "HEAD")).toEqual([200, "font/woff2", undefined]);
  // The encoded path decodes and normalizes to /index.html, and the inner script exists but lies a
  // folder too deep, so both give 404. A lone %E0 isn't valid UTF-8, which gives 400. Method and
  // host are checked before the path.
  const refused = [
    await ask("/index.html"),
    await ask("/assets/..%2Findex.html"),
    await ask("/assets/inner/x.js"),
    await ask("/assets/%E0"),
    await ask("/index.html", "POST"),
    await ask("/inline-visual.html", "GET", "localhost:1"),
  ];
  expect(refused.map((answer) => (answer as unknown[])[0])).toEqual([404, 404, 404, 400, 405, 421]);
});
