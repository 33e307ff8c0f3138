import { expect, test } from "vitest";
import { Breakers } from "./breakers.ts";

const MINUTE = 60_000;

test("a family that refuses again and again is left alone for longer each time", () => {
  const breakers = new Breakers();
  let now = 0;
  for (const minutes of [2, 4, 8, 16, 20, 20]) {
    breakers.block("duck", now);
    const retryAt = now + minutes * MINUTE;
    expect(breakers.health("duck", now)).toEqual({ state: "limited", retryAt });
    expect(breakers.allow("duck", retryAt - 1)).toBe(false);
    now = retryAt;
    // One request finds out for all.
    expect([breakers.allow("duck", now), breakers.allow("duck", now)]).toEqual([true, false]);
  }
  breakers.release("duck");
  expect(breakers.allow("duck", now)).toBe(true);
  breakers.success("duck", now);
  breakers.block("duck", now);
  expect(breakers.health("duck", now).retryAt).toBe(now + 2 * MINUTE);
});

test("three suspicious answers in a row count as a refusal", () => {
  const breakers = new Breakers();
  for (const _ of [1, 2]) breakers.strike("duck", 0);
  breakers.success("duck", 0);
  for (const _ of [1, 2]) breakers.strike("duck", 0);
  expect(breakers.health("duck", 0).state).toBe("ok");
  breakers.strike("duck", 0);
  expect(breakers.health("duck", 0).state).toBe("limited");
});
