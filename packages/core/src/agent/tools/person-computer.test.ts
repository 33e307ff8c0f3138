/*
 * Runs one turn with a Bash call that waits for a permission answer, and checks the calls that
 * release the computer, in order, and that their failure leaves no warning.
 */
import { expect, test } from "vitest";
import { ALLOW, trialAccess } from "../permissions/trial-access.ts";

test("a turn lets go of the person's screen while it waits for them, and when it ends", async () => {
  const calls: unknown[] = [];
  const computer = {
    // Release does not ask whether the computer is available, so both calls still arrive here.
    available: async () => false,
    where: async () => null,
    call: async (_session: object, method: string, params: object) => {
      calls.push([method, params]);
      throw new Error("The computer is away.");
    },
  };
  const { run, warnings } = await trialAccess({ services: { computer } });
  await run([["Bash", { command: "touch a" }]], [ALLOW]);
  expect(calls).toEqual([
    ["turn.wait", { kind: "permission" }],
    ["turn.end", {}],
  ]);
  expect(warnings).toEqual([]);
});
