/*
 * Checks the reading of what follows `/loop`, the parsing of intervals and their wording. Expected
 * actions are built by the two helpers, with intervals given in minutes.
 */
import { expect, test } from "vitest";
import { formatInterval, parseLoopCommand, parseLoopInterval } from "./loops.ts";

const MINUTE = 60_000;
const start = (minutes: number, prompt: string) => ({
  action: "start",
  intervalMs: minutes * MINUTE,
  prompt,
});
const error = (message: string) => ({ action: "error", message });

// An argument that starts with no interval is a prompt as a whole, at the default of ten minutes:
// "10" lacks a unit, and "stop" takes at most one word after it. A missing prompt is reported
// before a zero interval, as "0s" shows. The half minute stays 30,000 ms, since the parser doesn't
// apply the minimum.
test.each([
  ["  ", { action: "list" }],
  ["LIST", { action: "list" }],
  ["Stop", { action: "stop", target: null }],
  ["stop loop:abc", { action: "stop", target: "loop:abc" }],
  ["stop the build", start(10, "stop the build")],
  ["10 check", start(10, "10 check")],
  ["1h30m   run tests", start(90, "run tests")],
  ["5m\ncheck\nthe deploy", start(5, "check\nthe deploy")],
  ["30s ping", start(0.5, "ping")],
  ["24h go", start(24 * 60, "go")],
  ["1d1s go", error("The longest interval is 1d.")],
  ["0m go", error("The interval has to be longer than zero.")],
  ["0s", error("Add what to send every 0s, like “/loop 0s check the deploy”.")],
  ["90M", error("Add what to send every 1h 30m, like “/loop 90M check the deploy”.")],
])("/loop %j", (argument, action) => {
  expect(parseLoopCommand(argument)).toEqual(action);
});

// Units go from days down to seconds, in whole numbers.
test.each([
  ["2H", 120 * MINUTE],
  ["1d12h", 36 * 60 * MINUTE],
  ["10", null],
  ["1m1h", null],
  ["1.5h", null],
  ["", null],
])("the interval %j", (token, milliseconds) => {
  expect(parseLoopInterval(token)).toBe(milliseconds);
});

// Rounding to seconds comes first, so 500 ms becomes one second and 499 none; negative durations
// count as zero.
test.each([
  [90_061_000, "1d 1h 1m 1s"],
  [24 * 60 * MINUTE, "1d"],
  [500, "1s"],
  [499, "0s"],
  [-MINUTE, "0s"],
])("%d ms read %j", (milliseconds, text) => {
  expect(formatInterval(milliseconds)).toBe(text);
});
