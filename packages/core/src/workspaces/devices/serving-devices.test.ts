/*
 * Checks in two tables which device serves a session: the computer for computer use, and the
 * browser. Each row gives only the facts that matter to it, and the test fills in the rest as
 * unknown. The rows also fix the precedence between those facts, since many offer a second
 * candidate that has to lose.
 */
import { expect, test } from "vitest";
import {
  type BrowserCandidate,
  type BrowserChoice,
  browserDeviceFor,
  usableBrowsers,
} from "./browser-device.ts";
import { type ComputerChoice, computerDeviceFor } from "./computer-device.ts";

// The devices are a, b and c, the longest connected first, and `lending` names those that can
// serve. In the first row the folder is on a, which doesn't lend, so the result is null although b
// would do: a folder's computer is never replaced by another.
test.each<
  [what: string, choice: Partial<ComputerChoice>, lending: string[], serves: string | null]
>([
  ["the folder’s computer alone", { folderDevice: "a", lastInSession: "b" }, ["b", "c"], null],
  ["the folder’s computer first", { folderDevice: "c", lastInSession: "b" }, ["b", "c"], "c"],
  [
    "where the session was last written",
    { lastInSession: "c", lastAnywhere: "b" },
    ["b", "c"],
    "c",
  ],
  ["where anything was last written", { lastInSession: "a", lastAnywhere: "c" }, ["b", "c"], "c"],
  ["the longest connected", { lastInSession: "gone" }, ["b", "c"], "b"],
  ["none", {}, [], null],
])("computer use happens on %s", (_what, choice, lending, serves) => {
  const none = { folderDevice: null, lastInSession: undefined, lastAnywhere: undefined };
  // The row's own facts come last, so they win over the defaults.
  const made = { ...none, devices: ["a", "b", "c"], ...choice };
  expect(computerDeviceFor(made, (device) => lending.includes(device))).toBe(serves);
});

/**
 * A browser that is linked by itself; its install id derives from its device id, so
 * `extension("c")` has "c install".
 */
const extension = (deviceId: string, facts: Partial<BrowserCandidate> = {}): BrowserCandidate => ({
  deviceId,
  direct: true,
  remote: true,
  installIds: [`${deviceId} install`],
  ...facts,
});
/**
 * A desktop that relays the browsers whose install ids it lists. One that shares "c install" with
 * `extension("c")` reaches the same browser.
 */
const desktop = (deviceId: string, ...installIds: string[]): BrowserCandidate => ({
  deviceId,
  direct: false,
  remote: true,
  installIds,
});

// Desktop d drops out when c, the only browser it relays, is linked by itself, and naming d then
// leads to c. It stays when it also relays "f install", which has no link of its own. A browser
// with `remote: false` is usable only when its `hostDeviceId` is the person's own device: b with
// host d serves a person on d, while a is passed over even though the session used it.
test.each<[what: string, choice: Partial<BrowserChoice>, usable: string[], serves: string | null]>([
  ["none", {}, [], null],
  [
    "that is named, though it is linked by itself now",
    { candidates: [extension("x"), extension("c"), desktop("d", "c install")], named: "d" },
    ["x", "c"],
    "c",
  ],
  [
    "of a desktop that relays another, too",
    { candidates: [extension("c"), desktop("d", "c install", "f install"), desktop("e")] },
    ["c", "d", "e"],
    "c",
  ],
  [
    "that the session used last",
    { candidates: [extension("a"), extension("b")], inSession: "b", ownDevice: "a", named: "gone" },
    ["a", "b"],
    "b",
  ],
  [
    "beside the desktop that the person writes from",
    {
      candidates: [extension("a"), extension("b", { remote: false, hostDeviceId: "d" })],
      ownDevice: "d",
      lastAnywhere: "a",
    },
    ["a", "b"],
    "b",
  ],
  [
    "that the person used last, never one kept to its own device",
    {
      candidates: [extension("a", { remote: false }), extension("b"), extension("c")],
      inSession: "a",
      lastAnywhere: "c",
    },
    ["b", "c"],
    "c",
  ],
])("a session uses the browser %s", (_what, choice, usable, serves) => {
  const none = { named: undefined, inSession: undefined, ownDevice: undefined };
  const made = { candidates: [], ...none, lastAnywhere: undefined, ...choice };
  // The order counts as well: candidates that remain keep their places.
  expect(usableBrowsers(made).map(({ deviceId }) => deviceId)).toEqual(usable);
  expect(browserDeviceFor(made)).toBe(serves);
});
