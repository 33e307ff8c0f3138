import { expect, test } from "vitest";
import { withinAddress, withinSocketAddress } from "./within-address.ts";

const BASE = "http://127.0.0.1:11434/v1";

test.each([
  ["/v1", true],
  ["/v1/models?all=1", true],
  ["/v1/a/%2e/b", true],
  ["/v10", false],
  ["/", false],
  ["/v1/../x", false],
  ["/v1/%2E%2e/x", false],
  ["/v1/..%2fx", false],
  ["/v1/..%5Cx", false],
  ["/v1/x%2F..%2F..%2Fy", false],
])("below /v1 lies %s: %s", (path, isWithin) => {
  expect(withinAddress(`http://127.0.0.1:11434${path}`, BASE)).toBe(isWithin);
});

test("only the lent server itself counts, and all of it when it is lent whole", () => {
  expect(withinAddress("http://127.0.0.1:11435/v1", BASE)).toBe(false);
  expect(withinAddress("https://127.0.0.1:11434/v1", BASE)).toBe(false);
  expect(withinAddress("http://ada@127.0.0.1:11434/v1", BASE)).toBe(false);
  for (const base of ["http://studio", "http://studio/"]) {
    expect(withinAddress("http://studio:80/any/path", base)).toBe(true);
  }
});

test.each([
  ["wss://box/ws/1", true],
  ["ws://box/ws/1", false],
  ["https://box/ws/1", false],
  ["wss://box/ws#", false],
  ["wss://box/ws#a", false],
  ["wss://box/ws/a%2Fb", false],
  ["wss://box/other", false],
])("%s is a socket below https://box/ws: %s", (url, isWithin) => {
  expect(withinSocketAddress(url, "https://box/ws")).toBe(isWithin);
});
