/*
 * Checks the order, filtering and naming of addresses with made-up interfaces and host names, so
 * the results don't depend on the computer that runs the tests.
 */
import { expect, test } from "vitest";
import { shareAddresses, shareName } from "./share-addresses.ts";

/**
 * Each interface has an IPv6 address too, which the exact lists below would show if it got
 * through.
 */
const at = (address: string, internal = false) => [
  { address, internal, family: "IPv4" as const },
  { address: "fd00::1", internal, family: "IPv6" as const },
];

test("addresses of a home network come first, and those of virtual networks never", () => {
  // `utun3` stands before `en0` yet must come after it, `en0` and `en1` share an address that may
  // appear once, and the odd capitals of `VETHernet` need a match that ignores case.
  const interfaces = {
    lo: at("127.0.0.1", true),
    utun3: at("100.64.0.1"),
    docker0: at("172.17.0.1"),
    "VETHernet (WSL)": at("172.20.0.1"),
    en0: at("192.168.1.20"),
    en1: at("192.168.1.20"),
    en2: at("169.254.3.4"),
  };
  const addresses = (platform: NodeJS.Platform, hostName: string) =>
    shareAddresses(7340, { interfaces, platform, hostName });
  const numbers = ["http://192.168.1.20:7340", "http://100.64.0.1:7340"];
  expect(addresses("linux", "studio")).toEqual([...numbers, "http://studio:7340"]);
  expect(addresses("darwin", "studio")).toEqual([...numbers, "http://studio.local:7340"]);
  // The dot at the end goes, and a suffix already there isn't added twice.
  expect(addresses("darwin", "Studio.LOCAL.")).toEqual([...numbers, "http://Studio.LOCAL:7340"]);
  expect(addresses("linux", "")).toEqual(numbers);
});

test("a computer's name is the one that people see", () => {
  expect(["studio", "Studio.Local.", "x".repeat(90)].map((name) => shareName(name))).toEqual([
    "studio",
    "Studio",
    "x".repeat(80),
  ]);
});
