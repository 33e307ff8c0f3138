/*
 * Checks that tasks of one key keep their order after a failure, while another key doesn't wait.
 */
import { setImmediate as nextTick } from "node:timers/promises";
import { expect, test } from "vitest";
import { KeyedQueue } from "./keyed-queue.ts";

test("a task waits for the one before it, even when that one fails", async () => {
  const queue = new KeyedQueue<string>();
  const order: string[] = [];
  const first = queue.run("notes.md", async () => {
    // Gives "other" time to finish first, since an immediate runs only after the pending promise
    // callbacks.
    await nextTick();
    order.push("first");
    throw new Error("disk full");
  });
  const second = queue.run("notes.md", async () => order.push("second"));
  const other = queue.run("other.md", async () => order.push("other"));
  await expect(first).rejects.toThrow("disk full");
  await Promise.all([second, other]);
  expect(order).toEqual(["other", "first", "second"]);
});
