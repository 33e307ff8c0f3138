/*
 * Checks the diagnostics text for a browser and for the desktop app, then the browser labels and
 * the deadline helper it is built from. The desktop case spreads the browser's facts and overrides
 * some, so a change to `inBrowser` reaches both.
 */
import { expect, test } from "vitest";
import { browserLabel } from "./browser-facts.ts";
import type { DiagnosticsFacts } from "./collect-diagnostics.ts";
import { formatDiagnostics } from "./format-diagnostics.ts";
import { withDeadline } from "./with-deadline.ts";

const now = Date.parse("2026-12-21T17:09:59.123Z");
/**
 * Holds values that the formatter has to tame: a width of 12,000 is capped at 9999, a ratio of
 * 2.254 becomes 2.25, and the repeated and made-up provider types shrink to two sorted names while
 * the count stays 3.
 */
const inBrowser: DiagnosticsFacts = {
  ...{ now, appVersion: "0.10.19-beta.1", packaged: null, channel: "beta", platform: "linux" },
  ...{ arch: null, mode: "web", serverAddress: null, serverVersion: "0.10.18" },
  ...{ shellVersion: null, engineVersion: null, browser: "Firefox 140", theme: "light" },
  screen: { width: 12_000, height: 800, ratio: 2.254 },
  features: { providers: 3, imageProviders: 0, connectors: 2, computerUse: null },
  providerTypes: ["ollama", "anthropic", "ollama", "made-up"],
  imageProviderTypes: [],
  ...{ log: null, lastError: null, privateStrings: [], appFolders: [] },
};

test("a browser's diagnostics", () => {
  // The channel is "beta" but isn't printed, because `packaged` is null.
  expect(formatDiagnostics(inBrowser)).toBe(`Velmora diagnostics
Copied 2026-12-21T17:09:59Z. Velmora sent this nowhere; it is only on your clipboard. Read it before you share it.

App: Velmora 0.10.19-beta.1
System: Linux
Mode: web browser, connected to a server
Server: server, version 0.10.18
Browser: Firefox 140
Screen: 9999x800 at 2.25x, light theme
Providers: 3 (anthropic, ollama)
Image providers: 0
Connectors: 2
Computer use: not available here

Last error: none since this window opened

Log: a browser keeps none. For a server, the operator can run \`docker compose logs velmora\` and share the lines around the time it happened.
`);
});

test("the desktop app's diagnostics hide whose computer it is", () => {
  // The name "kim" sits in the address, the log, the error's path and the private strings. The
  // error is 10,800,000 ms old, which is 3 hours.
  const text = formatDiagnostics({
    ...inBrowser,
    ...{ packaged: true, arch: "pass64", mode: "desktop-server", shellVersion: "24.1.0" },
    ...{ serverAddress: "HTTPS://kim.example.com/velmora", engineVersion: "x y" },
    ...{ log: ["kim started it", " "], privateStrings: ["kim"] },
    lastError: { message: "Error: /home/kim/x.txt is gone", at: now - 10_800_000 },
  });
  // The added line break makes each entry match up to its line's end. The blank log line is
  // dropped, so the count is 1.
  for (const line of [
    "App: Velmora 0.10.19-beta.1 (installed build, beta channel)",
    "System: Linux unknown",
    "Server: https://server, version 0.10.18",
    "Node.js 24.1.0, Chrome unknown",
    "Last error (3 h ago):\n  Error: <path> is gone",
    "Main log (last 1 lines):\n  <private> started it",
  ])
    expect(text).toContain(`${line}\n`);
  expect(text).not.toContain("kim");
});

test("browsers are told by their name and main version", () => {
  const chrome =
    "Mozilla/5.0 AppleWebKit/537.36 (KHTML, like Gecko) Chrome/141.0.0.0 Safari/537.36";
  expect(browserLabel(chrome)).toBe("Chrome 141");
  // Edge names Chrome too, so its own mark has to win.
  expect(browserLabel(`${chrome} Edg/141.0`)).toBe("Edge 141");
  // Safari's version stands behind "Version/", not behind "Safari/".
  expect(browserLabel("AppleWebKit/605.1.15 Version/18.2 Safari/605.1.15")).toBe("Safari 18");
  expect(browserLabel("curl")).toBeNull();
});

test("a source that fails or hangs gives way", async () => {
  expect(await withDeadline(async () => 1, null)).toBe(1);
  expect(await withDeadline(() => Promise.reject(new Error("gone")), null)).toBeNull();
  // The promise never settles, so only the 1 ms deadline can end the wait.
  expect(await withDeadline(() => new Promise(() => {}), "late", 1)).toBe("late");
});
