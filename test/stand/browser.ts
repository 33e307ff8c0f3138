import { chromiumPath } from "@velmora/testkit/chromium";
import { type Browser, chromium } from "playwright-core";

/** A browser without a window; close it when you are done. */
export function startBrowser(): Promise<Browser> {
  return chromium.launch({
    executablePath: chromiumPath ?? "",
    args: ["--disable-background-networking", "--disable-component-update", "--disable-sync"],
    // Chromium can't protect itself when it runs as root.
    chromiumSandbox: process.getuid?.() !== 0,
  });
}
