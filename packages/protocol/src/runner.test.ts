/*
 * Checks that the file name translates "win32" and "x64", ends in ".exe" for Windows and keeps
 * other names.
 */
import { expect, test } from "vitest";
import { runnerBinaryName } from "./runner.ts";

test.each([
  ["win32", "x64", "velmora-runner-windows-amd64.exe"],
  ["darwin", "arm64", "velmora-runner-darwin-arm64"],
  ["linux", "riscv64", "velmora-runner-linux-riscv64"],
])("the build for %s on %s", (platform, arch, name) => {
  expect(runnerBinaryName(platform, arch)).toBe(name);
});
