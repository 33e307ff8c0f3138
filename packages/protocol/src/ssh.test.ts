/*
 * Runs the SSH schemas on plain values, without starting ssh. The cases pin what parsing trims,
 * fills in, drops or refuses. For a bad host or a blank name they also pin the message, so
 * rewording one in the schema breaks a test here.
 */
import { describe, expect, test } from "vitest";
import { SshConnectionInput, SshHost, SshPrompt } from "./ssh.ts";

describe("a host as typed", () => {
  // Colons are allowed, so an IPv6 address passes; 255 characters is the limit itself.
  test.each([" dev@build-1.example ", "2001:db8::7", "a".repeat(255)])("%j is taken", (host) => {
    expect(SshHost.parse(host)).toBe(host.trim());
  });

  test.each(["-oProxyCommand=x", " -v", "two words", "host/path", "bücher", "host\nother"])(
    "%j is refused",
    (host) => {
      // The array must match in length too, so each text gives exactly one issue. " -v" is trimmed
      // before the pattern runs, so a leading blank doesn't hide the dash.
      expect(SshHost.safeParse(host).error?.issues).toMatchObject([
        { message: "Use user@hostname or a host from ~/.ssh/config." },
      ]);
    },
  );

  test("256 characters are too many", () => {
    expect(SshHost.safeParse("a".repeat(256)).success).toBe(false);
  });
});

test("a connection needs a name and a host, and leaves the rest to ssh", () => {
  expect(SshConnectionInput.parse({ name: " Build ", host: "build" })).toEqual({
    name: "Build",
    host: "build",
    port: null,
    keyPath: null,
    folder: null,
  });
  expect(SshConnectionInput.safeParse({ name: "  ", host: "build" }).error?.issues).toMatchObject([
    { path: ["name"], message: "Give the connection a name." },
  ]);
  for (const port of [0, 65536, 22.5]) {
    expect(SshConnectionInput.safeParse({ name: "Build", host: "build", port }).success).toBe(
      false,
    );
  }
});

test("a prompt keeps the fields of its own kind", () => {
  const hostKey = {
    id: "1",
    kind: "hostkey",
    connection: "Build",
    host: "build",
    keyType: "ED25519",
    fingerprint: "SHA256:abc",
  };
  // `retry` belongs to the password kind; the object schema strips keys it doesn't know instead of
  // failing.
  expect(SshPrompt.parse({ ...hostKey, retry: true })).toEqual(hostKey);
  expect(SshPrompt.safeParse({ ...hostKey, kind: "pin" }).success).toBe(false);
});
