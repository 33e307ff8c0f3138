/*
 * Runs `openFolders` against a trial backend with real folders and a freshly built runner, and
 * counts what is asked and printed.
 */
import { mkdirSync, realpathSync } from "node:fs";
import { join } from "node:path";
import { trialBackend } from "@velmora/core/backend/handlers/trial-backend";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test, vi } from "vitest";
import { buildRunner } from "../../packages/runner/scripts/build.ts";
import { openFolders } from "./set-up-owner.ts";

test("a folder from the command line counts as trusted once the person says so, and is asked about once", async () => {
  // Resolved first, so that paths compare equal to the reported roots even if the temporary folder
  // lies behind a link.
  const machine = realpathSync(trialFolder());
  const runnerDir = join(machine, "builds");
  await buildRunner(runnerDir);
  const folders = ["app", "other", "silent"].map((name) => join(machine, name));
  for (const folder of folders) mkdirSync(folder);
  const [app = "", other = "", silent = ""] = folders;
  const { person } = await trialBackend({ runnerDir });
  const ada = await person("ada");
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  // The space and the capital check that answers are trimmed and matched in any case. The empty
  // answer counts as no.
  const ask = vi.fn(async (question: string) => (question.includes(app) ? " Yes" : ""));
  const window = { call: ada.call } as Parameters<typeof openFolders>[0];
  await openFolders(window, [app, other], { ask });
  await openFolders(window, [app], { ask });
  await openFolders(window, [silent]);
  // Asked for `app` and `other`; `app` is trusted by its second opening. The two printed notes are
  // for `other` and `silent`.
  expect(ask).toHaveBeenCalledTimes(2);
  expect(log).toHaveBeenCalledTimes(2);
  const listed = await ada.call("workspaces.list", {});
  const trusted = listed.filter((folder) => folder.trusted).map(({ root }) => root);
  expect([listed.length, trusted]).toEqual([3, [app]]);
});
