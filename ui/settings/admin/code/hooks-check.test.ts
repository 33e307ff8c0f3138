/*
 * Pins down that checking hooks keeps entries Velmora won't run and explains them in notes, while
 * broken JSON or a wrong shape gives an error.
 */
import { expect, test } from "vitest";
import { checkHooks } from "./hooks-check.ts";

test("hooks of other programs are kept, and it is told that they don't run", () => {
  const config = {
    Notification: [],
    Stop: [{ hooks: [{ type: "prompt" }, { type: "command", command: "true" }] }],
  };
  expect(checkHooks(JSON.stringify(config))).toEqual({
    config,
    notes: [
      "Notification hooks don’t run in Velmora.",
      "“prompt” hooks under Stop don’t run in Velmora; only “command” hooks do.",
    ],
  });
  expect(checkHooks("{")).toEqual({ error: "This isn’t valid JSON." });
  // Valid JSON, but the entry lacks its hooks list, so the schema rejects it.
  expect(checkHooks('{"Stop": [{}]}')).toHaveProperty("error");
});
