/*
 * Checks what the window UI's site and the sandboxed site answer for tricky paths, and how the
 * stored-file site chooses between local reader and server. The path tables go through `ask`,
 * which writes a build folder, opens the site on it and calls it directly, with no server
 * listening. The stored-file test keeps one site throughout and changes the connection under it.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import type { Connection } from "@velmora/protocol/connection";
import { expect, test } from "vitest";
import { blobSite } from "./blob-site.ts";
import { sandboxedSite } from "./sandboxed-site.ts";
import { uiSite } from "./ui-site.ts";

/**
 * The file named `../outside.js` lands beside `ui`, still inside the trial folder, so a path that
 * did climb out would find something and fail its 404 row.
 */
function build(): string {
  const folder = join(trialFolder(), "ui");
  const files = {
    "index.html": "app",
    "secret.json": "{}",
    "inline-visual.html": "visual",
    "artifact-runtime/index.html": "artifact",
    "assets/app.js": "script",
    "assets/deep/x.js": "deep",
    "../outside.js": "outside",
  };
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(join(folder, name, ".."), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  return folder;
}

const ask = async (open: typeof uiSite, path: string) => {
  const site = open(build());
  // `Request` would resolve the dots.
  const answer = await site({
    url: `http://x.localhost${path}`,
    headers: new Headers(),
  } as Request);
  return [answer.status, await answer.text()];
};

// `..%5Coutside.js` decodes to a backslash path that is normalized to `outside.js` inside the
// folder, where there is none. `%zz` can't be decoded, so its path is null and the app's page
// answers.
test.each([
  ["/", 200, "app"],
  ["/chat/a%20b", 200, "app"],
  ["/assets/app.js", 200, "script"],
  ["/assets/gone.js", 404, "Not found"],
  ["/%2e%2e/outside.js", 404, "Not found"],
  ["/..%5Coutside.js", 404, "Not found"],
  ["/%zz", 200, "app"],
])("the window UI answers %s with %i", async (path, status, text) => {
  expect(await ask(uiSite, path)).toEqual([status, text]);
});

// The refused files do exist in the build, so these 404s come from the page list and the one-level
// asset pattern.
test.each([
  ["/artifact-runtime/index.html", 200, "artifact"],
  ["/inline-visual.html", 200, "visual"],
  ["/assets/app.js", 200, "script"],
  ["/assets/deep/x.js", 404, "Not found"],
  ["/index.html", 404, "Not found"],
  ["/secret.json", 404, "Not found"],
  ["/assets/%2e%2e/secret.json", 404, "Not found"],
])("the sandboxed pages' address answers %s with %i", async (path, status, text) => {
  expect(await ask(sandboxedSite, path)).toEqual([status, text]);
});

const hash = "a".repeat(64);

test("stored files come from where the app is connected, in the ranges asked for", async () => {
  let connection: Connection = { mode: "local" };
  const asked: unknown[] = [];
  const site = blobSite({
    connection: () => connection,
    token: () => "t1",
    readLocal: async (sha256, range) => {
      asked.push([sha256, range]);
      return sha256 === hash ? { bytes: new Uint8Array(2), mime: "image/png", size: 10 } : null;
    },
    fetch: async (url, init) => {
      asked.push([url, new Headers(init?.headers).get("authorization")]);
      return new Response(null, { status: 416, headers: { "Content-Range": "bytes */10" } });
    },
  });
  const get = async (path: string, range?: string) => {
    const request = new Request(`http://blob.localhost/${path}`);
    if (range) request.headers.set("Range", range);
    const answer = await site(request);
    return [answer.status, answer.headers.get("Content-Range")];
  };
  expect(await get(hash, "bytes=2-3")).toEqual([206, "bytes 2-3/10"]);
  expect(await get(hash, "bytes=-0")).toEqual([416, "bytes */10"]);
  expect(await get(hash.toUpperCase())).toEqual([404, null]);
  expect(await get("b".repeat(64))).toEqual([404, null]);
  // The site reads the connection through a function, so this reassignment reaches it without
  // opening another.
  connection = { mode: "server", serverUrl: "https://chat.test" };
  // Emptied so that the last expectation also proves that nothing was read locally once a server
  // is connected.
  asked.length = 0;
  expect(await get(hash, "bytes=99-")).toEqual([416, "bytes */10"]);
  expect(asked).toEqual([[`https://chat.test/api/blobs/${hash}`, "Bearer t1"]]);
});
