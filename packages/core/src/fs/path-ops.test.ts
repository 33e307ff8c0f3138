/*
 * Checks path rules for Windows and POSIX side by side, on whichever platform the tests run. The
 * tables feed both flavors through keys, ways down and absolute paths; no file is touched, since
 * paths are compared as text alone.
 */
import { describe, expect, test } from "vitest";
import { nativePath, pathOps } from "./path-ops.ts";

const windows = pathOps("win32");
const posix = pathOps("posix");

// Windows keys lose letter case and backslashes, while on POSIX a backslash is part of the name. A
// root keeps its slash.
test.each([
  [windows, "C:\\Users\\Me\\", "c:/users/me"],
  [windows, "c:/Users//me/x/..", "c:/users/me"],
  [windows, "C:\\", "c:/"],
  [windows, "\\\\Server\\Share\\a", "//server/share/a"],
  [windows, "\\tmp\\", "/tmp"],
  [posix, "/home/me/./x/..", "/home/me"],
  [posix, "/", "/"],
  [posix, "/a\\b", "/a\\b"],
  [posix, "../x/", "../x"],
])("key %#: %s", (ops, path, key) => {
  expect(ops.key(path)).toBe(key);
});

// The way keeps the path's own letter case, though the comparison ignores it on Windows. `..x` is
// an ordinary name, but `../../x` lies above `..` despite beginning with it.
test.each([
  [windows, "C:\\Work\\App\\src\\Main.ts", "c:/work/app", "src/Main.ts"],
  [windows, "C:\\x", "C:\\", "x"],
  [windows, "C:\\Work\\Apps", "C:\\Work\\App", undefined],
  [windows, "D:\\Work", "C:\\", undefined],
  [posix, "/a/b", "/", "a/b"],
  [posix, "/home/me/..x", "/home/me", "..x"],
  [posix, "/home/me2", "/home/me", undefined],
  [posix, "/home/me/../you", "/home/me", undefined],
  [posix, "/Home/me/x", "/home/me", undefined],
  [posix, "../../x", "..", undefined],
])("the way down %#: %s from %s", (ops, path, root, way) => {
  expect(ops.relative(path, root)).toBe(way);
  expect(ops.below(path, root)).toBe(way !== undefined);
  expect(ops.within(path, root)).toBe(way !== undefined);
});

test("a root is within itself but not below itself", () => {
  expect(windows.within("c:/work/", "C:\\Work")).toBe(true);
  expect(windows.below("c:/work/", "C:\\Work")).toBe(false);
});

describe("absolute", () => {
  test.each([
    [windows, "src/../Main.ts", "C:\\Work", "C:\\Work\\Main.ts"],
    [windows, "d:/other/", "C:\\Work", "d:\\other"],
    [posix, "../you/", "/home/me", "/home/you"],
    [posix, "/etc//hosts", "/home/me", "/etc/hosts"],
  ])("%#: %s from %s", (ops, path, base, absolute) => {
    expect(ops.absolute(path, base)).toBe(absolute);
  });
});

// Elsewhere the path comes back untouched, even its `/./`.
test("only Windows rewrites the paths that git answers", () => {
  expect(nativePath("C:/Work/./App", "win32")).toBe("C:\\Work\\App");
  expect(nativePath("/work/./app", "posix")).toBe("/work/./app");
});
