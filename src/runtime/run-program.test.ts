/*
 * Runs real shell commands to check the exit code, the output, a failed start and the time limit.
 */
import { expect, test } from "vitest";
import { runProgram } from "./run-program.ts";

test("a program's outcome is told, also when it hangs", async () => {
  expect(await runProgram("sh", ["-c", "cat; echo no >&2; exit 3"], { input: "yes" })).toEqual({
    code: 3,
    stdout: "yes",
    stderr: "no\n",
  });
  await expect(runProgram("/no/such/program", [])).rejects.toThrow("ENOENT");
  // The one that left the session would hold the output open.
  const hanging = ["-c", "echo begun; setsid sleep 5 & sleep 600"];
  // Null because a signal ended it; what was written before then is still told.
  const cut = await runProgram("sh", hanging, { timeoutMs: 1500 });
  expect(cut).toMatchObject({ code: null, stdout: "begun\n" });
});
