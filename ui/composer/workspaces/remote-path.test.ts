/*
 * Checks the pure helpers behind the two dialogs: building and splitting remote paths, and
 * filtering repositories by name.
 */
import { expect, test } from "vitest";
import { filterRepositories } from "./filter-repositories.ts";
import { childPath, pathTrail } from "./remote-path.ts";

// `/home/adam` begins with the text `/home/ada` but is not inside it, so its trail must start at
// the root. A home of `/` must not yield an empty or doubled first step.
test.each([
  ["/home/ada/app", "/home/ada", ["/home/ada", "/home/ada/app"]],
  ["/home/ada", "/home/ada", ["/home/ada"]],
  ["/home/adam", "/home/ada", ["/", "/home", "/home/adam"]],
  ["/", "/root", ["/"]],
  ["/etc", "/", ["/", "/etc"]],
])("the way to %s from the home folder %s", (path, home, trail) => {
  expect(pathTrail(path, home).map((segment) => segment.path)).toEqual(trail);
});

test("a folder at the root has one slash", () => {
  expect([childPath("/", "etc"), childPath("/srv", "etc")]).toEqual(["/etc", "/srv/etc"]);
});

test("repositories are found by words in any order", () => {
  const named = (fullName: string) => ({
    fullName,
    private: false,
    defaultBranch: "main",
    pushedAt: null,
  });
  const all = ["acme/web-app-next", "web/app", "acme/webapp", "acme/site"].map(named);
  const found = (query: string) => filterRepositories(all, query).map(({ fullName }) => fullName);
  expect(found("App web")).toEqual(["acme/web-app-next", "web/app", "acme/webapp"]);
  expect(found("web-app")).toEqual(["acme/web-app-next"]);
  // An empty query becomes one empty word, which every name contains.
  expect(found("")).toHaveLength(4);
});
