/*
 * Pins which links inviteRoute accepts and in what order AppOpenings passes routes and folders on.
 * The tests of AppOpenings go through trial, whose fakes push their calls into one shared list, so
 * comparing that list checks the order as well as the calls that must not happen.
 */
import { expect, test } from "vitest";
import type { AppWindows } from "../windows/app-windows.ts";
import { AppOpenings } from "./app-openings.ts";
import { inviteRoute } from "./invite-route.ts";

// The 2000 and 2001 letters sit on both sides of the length limit after "v1.", and the spaces show
// that a link is trimmed first.
test.each([
  ["velmora://join#v1.a_b-c", "#/join/v1.a_b-c"],
  [" velmora://join/#v1.x ", "#/join/v1.x"],
  [`velmora://join#v1.${"a".repeat(2000)}`, `#/join/v1.${"a".repeat(2000)}`],
  [`velmora://join#v1.${"a".repeat(2001)}`, null],
  ["velmora://join#v2.x", null],
  ["velmora://join#v1.x&more", null],
  ["velmora://settings", null],
])("the link %.30s leads to its place, or nowhere", (link, route) => {
  expect(inviteRoute(link)).toBe(route);
});

function trial(args: readonly string[]) {
  const done: unknown[][] = [];
  const windows: Pick<AppWindows, "open" | "bringForward" | "list"> = {
    open: async (route) => void done.push(["open", route]) as never,
    bringForward: async (route) => void done.push(["forward", route]),
    list: () => [],
  };
  const folders = {
    open: async (paths: readonly string[]) => void done.push(["folders", ...paths]),
  };
  const openings = new AppOpenings(args, { windows, folders, isHidden: false, log: () => {} });
  return { openings, done };
}

// The second link sets the route back to null, which first() passes on as undefined.
test("the last link that the app was started with decides, also one that leads nowhere", async () => {
  const { openings, done } = trial(["velmora://join#v1.a", "/shop", "velmora://x"]);
  await openings.first();
  expect(done).toEqual([
    ["open", undefined],
    ["folders", "/shop"],
  ]);
});

test("a link waits for the first window, and later ones bring it forward", async () => {
  const { openings, done } = trial([]);
  await openings.again(["velmora://join#v1.a"]);
  await openings.first();
  await openings.again(["velmora://join#v1.b"]);
  await openings.again(["velmora://nowhere", "/shop"]);
  await openings.again(["/shop"]);
  expect(done).toEqual([
    ["open", "#/join/v1.a"],
    ["folders"],
    ["forward", "#/join/v1.b"],
    ["forward", undefined],
    ["folders", "/shop"],
  ]);
});
