/*
 * Pins what a person's consent to lending rests on: the text hashed for a connector, the variable
 * names that count as unsafe, and how lending without the newer fields is read.
 */
import { expect, test } from "vitest";
import {
  connectorFingerprintInput,
  DeviceLending,
  UNSAFE_CONNECTOR_ENV,
} from "./device-lending.ts";

test("a connector's fingerprint covers its command, arguments and variable names", () => {
  const input = connectorFingerprintInput("npx", ["-y", "server"], ["B", "A", "B"]);
  // The names B, A, B lose their duplicate and are sorted, while arguments keep their order
  // because it can change what runs.
  expect(input).toBe('["npx",["-y","server"],["A","B"]]');
  expect(connectorFingerprintInput("npx", ["-y", "server"], ["A", "B"])).toBe(input);
  expect(connectorFingerprintInput("npx", ["server", "-y"], ["A", "B"])).not.toBe(input);
});

test.each([
  ["Path", true],
  ["git_ceiling_directories", true],
  ["npm_config_registry", true],
  ["ENV", true],
  ["HOME", true],
  ["PYTHONSTARTUP", true],
  ["PERL5OPT", true],
  ["_JAVA_OPTIONS", true],
  ["HOMEPATH", false],
  ["XDG_CONFIG_HOME", false],
  ["SSH_ASKPASS", false],
  ["PYTHONUNBUFFERED", false],
  ["MY_LD_PRELOAD", false],
  ["API_KEY", false],
])("a connector that sets %s can run other code: %s", (name, unsafe) => {
  // Case is ignored, but whole names must match: HOME does, HOMEPATH doesn't.
  expect(UNSAFE_CONNECTOR_ENV.test(name)).toBe(unsafe);
});

test("lending from before connectors and addresses lends none of them", () => {
  expect(DeviceLending.parse({ scratch: true, ssh: ["build"] })).toEqual({
    scratch: true,
    ssh: ["build"],
    connectors: [],
    http: [],
    home: true,
  });
  // Unlike the newer fields, ssh has no default.
  expect(DeviceLending.safeParse({ scratch: true }).success).toBe(false);
});
