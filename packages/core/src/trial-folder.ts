import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";

/** For tests: an empty folder until the test ends. */
export function trialFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "velmora-"));
  // A program that has just ended may still hold a file in it.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}
