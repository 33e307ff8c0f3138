/*
 * A turn runs against a database that turns read-only midway, and a second one after writing works
 * again.
 */
import { expect, test } from "vitest";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";

test("windows hear of a turn's end when it can't be stored", async () => {
  const { database, say, idle, told, status } = await trialChat(() => {
    // One status told means "running" has been stored, so it is the closing write that fails.
    if (told("status").length === 1) database.exec("PRAGMA query_only = ON");
    return says("Hello");
  });
  await say("Hello?");
  await idle();
  expect(told("status").map((event) => event.status)).toEqual(["running", "error"]);

  database.exec("PRAGMA query_only = OFF");
  await say("Again");
  await idle();
  expect(await status()).toBe("idle");
});
