/*
 * Runs sample frames of the device link through the schemas for both directions, where the last
 * column of each table says whether the frame must parse. The shared connection and hello are
 * valid as they stand, so a refused variant fails because of what its case changes.
 */
import { describe, expect, test } from "vitest";
import { NO_LENDING } from "./device-lending.ts";
import { DeviceToServer, isExtensionPlatform, ServerToDevice } from "./device-link.ts";
import { DeviceSocketLine, DeviceSocketSend, DeviceSshConnection } from "./device-start.ts";

const connection = { name: "Build", host: "build", port: null, keyPath: null };
/**
 * The protocol is the lowest that parses, and the unknown service passes because services are
 * plain texts, not a fixed list.
 */
const hello = {
  protocol: 2,
  app: "1.4.0",
  services: ["runner", "from-a-newer-app"],
  lending: NO_LENDING,
  home: "/home/ada",
  sep: "/",
  os: "linux",
  arch: "x64",
};

describe("frames to a device", () => {
  // Only the variables differ between cases, so PATH alone makes the second frame fail.
  const sshStart = (env: object) => ({
    t: "start",
    channel: "c1",
    service: { kind: "ssh", connection, answers: { trust: false }, root: "/srv", env },
  });
  // Both values become folder names on the device, so their patterns leave no room for dots or
  // separators: ".." fails as a user, and "2026-3-01" lacks a digit of its month.
  const scratch = (name: string, user = "u_1") => ({
    t: "req",
    id: 1,
    request: { op: "scratch.create", user, name },
  });

  test.each([
    ["a runner on a host", sshStart({ GIT_CEILING_DIRECTORIES: "/srv" }), true],
    ["one with a further variable", sshStart({ PATH: "/tmp" }), false],
    ["a scratch folder", scratch("scratch-2026-03-01-0a1b2c"), true],
    ["one with a short month", scratch("scratch-2026-3-01-0a1b2c"), false],
    ["one with capital digits", scratch("scratch-2026-03-01-0A1B2C"), false],
    ["one outside its folder", scratch("scratch-2026-03-01-0a1b2c", ".."), false],
    [
      "a call without parameters",
      { t: "req", id: 1, request: { op: "browser", method: "status" } },
      true,
    ],
    ["an unknown request", { t: "req", id: 1, request: { op: "shell" } }, false],
  ])("%s", (_, frame, taken) => {
    expect(ServerToDevice.safeParse(frame).success).toBe(taken);
  });
});

describe("frames from a device", () => {
  // Events are told apart by a second field, so lending is required for "lending.changed" but not
  // for "home.changed".
  test.each([
    ["a hello that lists unknown services", { t: "hello", hello }, true],
    ["a hello of the first version", { t: "hello", hello: { ...hello, protocol: 1 } }, false],
    ["changed lending", { t: "event", event: "lending.changed", lending: NO_LENDING }, true],
    ["changed lending without it", { t: "event", event: "lending.changed" }, false],
    ["a changed home folder", { t: "event", event: "home.changed" }, true],
    ["an answer without a value", { t: "res", id: 1, ok: true }, true],
  ])("%s", (_, frame, taken) => {
    expect(DeviceToServer.safeParse(frame).success).toBe(taken);
  });
});

test("a relayed socket's line is one thing only", () => {
  expect(DeviceSocketLine.parse({ error: "Too long", code: "too_large" })).toBeTruthy();
  expect(DeviceSocketLine.safeParse({ text: "hi", close: true }).success).toBe(false);
  expect(DeviceSocketSend.safeParse({ text: "hi", binary: "aGk=" }).success).toBe(false);
});

// The last path is absolute yet refused, because it holds a tab; it gets the same message as the
// relative one.
test.each([
  ["~/.ssh/id_ed25519", true],
  ["/keys/a", true],
  ["C:\\keys\\a", true],
  ["c:/keys/a", true],
  ["id_ed25519", false],
  ["/keys/\ta", false],
])("the key file %j is taken: %s", (keyPath, taken) => {
  const result = DeviceSshConnection.safeParse({ ...connection, keyPath });
  expect(result.success).toBe(taken);
  if (!taken) {
    expect(result.error?.issues[0]?.message).toBe("An absolute path or one in the home folder.");
  }
});

test("only the exact platform names mark a browser extension", () => {
  expect(["firefox-extension", "Chrome-Extension", "macOS"].map(isExtensionPlatform)).toEqual([
    true,
    false,
    false,
  ]);
});
