/*
 * Checks how a failure code is found in nested errors, and that odd input yields nothing.
 */
import { expect, test } from "vitest";
import { networkCode, networkFailure } from "./network-code.ts";

const failure = (code: string, cause?: unknown) =>
  Object.assign(new Error("failed", { cause }), { code });

test("finds the first known code among causes and gathered errors", () => {
  const refused = new TypeError("fetch failed", {
    cause: failure("ERR_X", failure("ECONNREFUSED")),
  });
  expect(networkCode(refused)).toBe("ECONNREFUSED");
  expect(networkFailure(refused)).toBe("nothing answers there (connection refused)");

  // The order of the gathered errors decides, not which code is more telling.
  const bothAddresses = new AggregateError([failure("EHOSTUNREACH"), failure("ECONNREFUSED")]);
  expect(networkCode(bothAddresses)).toBe("EHOSTUNREACH");
});

test("answers nothing for unknown codes and causes in a circle", () => {
  // Every plain object inherits "constructor", so a look-up without the own-property check would
  // find it.
  const circle = failure("constructor");
  circle.cause = circle;
  expect(networkFailure(circle)).toBeUndefined();
  expect(networkFailure("ECONNREFUSED")).toBeUndefined();
});
