/*
 * Of these platform values only "ios" passes; empty, null and undefined count as no match.
 */
import { expect, test } from "vitest";
import { isDeviceOnlyPlatform } from "./personal-providers.ts";

test("only the models of iPhones stay with the device", () => {
  const platforms = ["ios", "android", "darwin", "", null, undefined];
  expect(platforms.filter(isDeviceOnlyPlatform)).toEqual(["ios"]);
});
