import { chromiumPath } from "@velmora/testkit/chromium";
import { type Browser, chromium } from "playwright-core";
import { bundledChromium, type ChromiumProgram } from "./bundled-chromium.ts";

/** False only where no browser is installed and none comes with the project. */
export const hasBrowser =
  chromiumPath !== undefined || (process.platform === "linux" && process.arch === "x64");

/** A browser without a window; close it when you are done. */
export async function startBrowser(): Promise<Browser> {
  const program: ChromiumProgram = chromiumPath
    ? { executablePath: chromiumPath }
    : await bundledChromium();
  const { env } = process;
  return chromium.launch({
    executablePath: program.executablePath,
    env: { ...env, ...program.env },
    args: [
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-sync",
      // A microphone that beeps, and a camera, for pages that are allowed to use them.
      "--use-fake-device-for-media-stream",
    ],
    // Chromium can't protect itself when it runs as root.
    chromiumSandbox: process.getuid?.() !== 0,
  });
}
