/** What tests of the app in real windows begin with. */
import { fileURLToPath } from "node:url";
import { chromiumPath } from "@velmora/testkit/chromium";
import { hasTrialDisplay, openTrialDisplay } from "@velmora/testkit/trial-display";
import { beforeAll, onTestFinished } from "vitest";
import { buildRunner } from "../../packages/runner/scripts/build.ts";
import type { TrialApp } from "./trial-app.ts";

export const canShowWindows = Boolean(chromiumPath) && hasTrialDisplay;

export const patience = { timeout: 60_000, interval: 100 };

/** The app shows the pages and starts the runners as they were built last. */
export function withCurrentBuild(): void {
  beforeAll(async () => {
    await import("../../ui/build/build.ts");
    await buildRunner(fileURLToPath(new URL("../../packages/runner/dist", import.meta.url)));
  }, 120_000);
}

/** A display of its own until the test ends; answers its name. */
export async function trialDisplay(): Promise<string> {
  const { DISPLAY, close } = await openTrialDisplay("1600x1000");
  onTestFinished(close);
  return DISPLAY;
}

/** Leads a new app to its first message box: the chats stay on this computer, whose models answer. */
export async function setUpHere(app: TrialApp, modelServer: string): Promise<void> {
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
    baseUrl: modelServer,
  });
  await page.shows("scripted");
}
