/*
 * Checks with real processes that a connector's program doesn't outlive the app, which a second
 * Node process plays.
 */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test, vi } from "vitest";

test("a program that ignores the end of its input ends with the app", async () => {
  const idFile = join(trialFolder(), "id");
  // `exec` puts sleep in the shell's place under the same process id, so the file names the very
  // process that has to end.
  const program = { command: "sh", args: ["-c", `echo $$ > "${idFile}"; exec sleep 60`], env: {} };
  const app = `
    import { existsSync } from "node:fs";
    import { programChannel } from ${JSON.stringify(new URL("program-channel.ts", import.meta.url))};
    const channel = await programChannel(${JSON.stringify({ ...program, cwd: "/" })}, () => {});
    while (!existsSync(${JSON.stringify(idFile)})) await new Promise((next) => setTimeout(next, 20));
    channel.kill();
    process.exit();
  `;
  execFileSync(process.execPath, ["--input-type=module", "--eval", app]);
  const id = Number(readFileSync(idFile, "utf8"));
  // Signal 0 only asks whether the process exists.
  await vi.waitFor(() => expect(() => process.kill(id, 0)).toThrow("ESRCH"), 5000);
});
