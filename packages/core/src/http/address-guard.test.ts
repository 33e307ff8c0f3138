/*
 * Checks the address guard without the network: the classification of single addresses, the
 * verdict on a whole name through a resolver made of a fixed table, and the look-up that answers
 * from a pin.
 */
import { expect, test } from "vitest";
import { blockedAddress, pinnedLookup, resolvePublicHost } from "./address-guard.ts";

const MACHINE = "this machine";
const METADATA = "a link-local address (cloud metadata)";
const RESERVED = "a multicast or reserved address";
const PRIVATE = "a private network address";

test.each([
  ["127.0.0.1", MACHINE],
  ["0.0.0.0", MACHINE],
  ["::1", MACHINE],
  ["::", MACHINE],
  ["::ffff:127.0.0.1", MACHINE],
  ["::FFFF:7f00:1", MACHINE],
  ["64:ff9b::7f00:1", MACHINE],
  ["64:ff9b::127.0.0.1", MACHINE],
  ["169.254.169.254", METADATA],
  ["::ffff:a9fe:a9fe", METADATA],
  ["fe80::1%eth0", "a link-local address"],
  ["febf::1", "a link-local address"],
  ["224.0.0.1", RESERVED],
  ["255.255.255.255", RESERVED],
  ["ff02::1", "a multicast address"],
  ["10.1.2.3", PRIVATE],
  ["172.31.0.1", PRIVATE],
  ["192.168.1.1", PRIVATE],
  ["100.64.0.1", PRIVATE],
  ["fd12::1", PRIVATE],
  ["2002:c0a8:101::1", PRIVATE],
  ["::a00:1", PRIVATE],
  ["172.32.0.1", undefined],
  ["100.128.0.1", undefined],
  ["8.8.8.8", undefined],
  ["2606:4700::1111", undefined],
  ["::ffff:8.8.8.8", undefined],
  ["example", undefined],
])("%s is %s", (ip, reason) => {
  expect(blockedAddress(ip, false)).toBe(reason);
  // Allowing private addresses lifts that one reason only; this machine and link-local addresses
  // stay blocked.
  expect(blockedAddress(ip, true)).toBe(reason === PRIVATE ? undefined : reason);
});

test("one blocked address refuses the whole name", async () => {
  const names: Record<string, string[]> = {
    "mixed.test": ["8.8.8.8", "10.0.0.1"],
    "both.test": ["8.8.8.8", "2606:4700::1111"],
    "empty.test": [],
  };
  // An unlisted name fails to resolve, while empty.test resolves to nothing. Both have to end in
  // the same message.
  const resolve = async (host: string) => names[host] ?? Promise.reject(new Error("ENOTFOUND"));
  const check = (host: string, allowPrivate = false) =>
    resolvePublicHost(host, allowPrivate, resolve);
  await expect(check("mixed.test")).rejects.toThrow(
    "mixed.test resolves to a private network address, which WebFetch may not access.",
  );
  await expect(check("mixed.test", true)).resolves.toBeTruthy();
  // An address in brackets is checked directly, without the resolver, and the message keeps the
  // brackets.
  await expect(check("[::1]", true)).rejects.toThrow("[::1] resolves to this machine, which");
  await expect(check("empty.test")).rejects.toThrow("Can't resolve empty.test.");
  await expect(check("unknown.test")).rejects.toThrow("Can't resolve unknown.test.");
  expect(await check("both.test")).toEqual({
    addresses: [
      { address: "8.8.8.8", family: 4 },
      { address: "2606:4700::1111", family: 6 },
    ],
  });
});

test("a connection's look-up is answered from the pin alone", () => {
  const v4 = { address: "8.8.8.8", family: 4 } as const;
  const v6 = { address: "2606:4700::1111", family: 6 } as const;
  const ask = (
    addresses: (typeof v4 | typeof v6)[],
    options: { family?: number; all?: boolean },
  ) => {
    let answer: unknown;
    pinnedLookup({ addresses })("rebound.test", options, (_error, found) => {
      answer = found;
    });
    // The look-up calls back synchronously, so the answer is already set.
    return answer;
  };
  expect(ask([v4, v6], { family: 6 })).toBe(v6.address);
  expect(ask([v6, v4], { family: 4 })).toBe(v4.address);
  // Without a family, the first pinned address wins, whatever its kind.
  expect(ask([v6, v4], {})).toBe(v6.address);
  expect(ask([v4, v6], { all: true })).toEqual([v4, v6]);
  // A family that the pin lacks gets all the pinned addresses, not an error or a fresh look-up.
  expect(ask([v4], { family: 6, all: true })).toEqual([v4]);
});
