/*
 * Checks isPrivateHost at the edges of its ranges: 172.31 and 100.127 are private, 172.32 and
 * 100.128 aren't. "10.example.com" begins like a private range but is a name.
 */
import { expect, test } from "vitest";
import { isPrivateHost } from "./is-private-host.ts";

test.each([
  [
    true,
    ["http://localhost:1", "http://[::1]/", "http://[fd00::1]", "http://studio", "http://a.local"],
  ],
  [true, ["http://10.1.2.3", "http://172.31.0.1", "http://192.168.1.2", "http://100.127.0.1"]],
  [false, ["https://api.example.com", "http://172.32.0.1", "http://100.128.0.1", "http://8.8.8.8"]],
  [false, ["http://10.example.com", "no address", ""]],
])("private: %s for %j", (expected, addresses) => {
  expect(addresses.map(isPrivateHost)).toEqual(addresses.map(() => expected));
});
