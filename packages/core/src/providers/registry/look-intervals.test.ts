/*
 * Checks how long the registry waits between two looks at a provider, by kind, state and urgency,
 * and which addresses count as local.
 */
import { expect, test } from "vitest";
import { lookInterval, onLocalNetwork } from "./look-intervals.ts";

const hosted = { type: "openai", baseUrl: "https://api.example.com/v1" } as const;
const nearby = { type: "openai-compatible", baseUrl: "http://192.168.1.20:1234/v1" } as const;
/**
 * The public host shows that the type alone is enough to count as near.
 */
const ollama = { type: "ollama", baseUrl: "https://gpu.example.com" } as const;
const plan = { type: "chatgpt", baseUrl: "https://chat.example.com" } as const;

const up = { status: { ok: true, checkedAt: 0 } };
const down = { status: { ok: false, checkedAt: 900_000 }, downSince: 700_000 };
/**
 * At `now` = 999,999 this one has been down for exactly 300,000 ms, which already counts as long;
 * `down` is at 299,999 and doesn't.
 */
const longDown = { ...down, downSince: 700_000 - 1 };

// The last two columns are the usual interval and the one when somebody is about to use the
// provider.
test.each([
  ["a hosted one", hosted, up, 300_000, 100_000],
  ["one on the network", nearby, up, 30_000, 10_000],
  ["a local kind", ollama, up, 30_000, 10_000],
  ["a plan", plan, up, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY],
  ["one that went down", hosted, down, 10_000, 10_000 / 3],
  ["one that is down for long", nearby, longDown, 30_000, 10_000 / 3],
  ["a plan without a sign-in", plan, down, 60_000, 60_000],
])("%s is looked at in time, and sooner when it is needed", (_, provider, last, usual, soon) => {
  const now = 999_999;
  expect(lookInterval(provider, last, now, false)).toBe(usual);
  expect(lookInterval(provider, last, now, true)).toBe(soon);
});

test("knows addresses of the local network", () => {
  // The remote hosts sit just outside the private ranges: 172.32 follows 172.31, and 100.128
  // follows 100.127.
  const hosts = {
    local: ["localhost", "[::1]", "nas", "box.lan", "127.0.0.1", "172.31.0.1", "100.64.1.2"],
    remote: ["example.com", "172.32.0.1", "100.128.0.1", "10.example.com", "1.1.1.1"],
  };
  expect(hosts.local.filter((host) => !onLocalNetwork(`http://${host}:8080`))).toEqual([]);
  expect(hosts.remote.filter((host) => onLocalNetwork(`https://${host}/v1`))).toEqual([]);
  expect(onLocalNetwork("not an address")).toBe(false);
});
