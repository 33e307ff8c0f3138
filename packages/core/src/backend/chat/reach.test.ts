/*
 * Runs `reach` on a scripted machine and checks which folder is opened for a path outside the
 * session's own. The cases cover the nearest existing folder, the limit on how far up the search
 * goes, the roots of drives and shares, and folders that hold the home folder.
 */
import { expect, test } from "vitest";
import type { Workspace } from "../../workspaces/workspace.ts";
import { reach } from "./reach.ts";
import { scriptedFolder } from "./scripted-folder.ts";

const linux = {};
/**
 * One case below spells this home in lower case, and it must be recognised all the same.
 */
const windows = { root: "C:\\Users\\Ada\\app", home: "C:\\Users\\Ada", pathSep: "\\" };

interface Case {
  readonly machine: Partial<Workspace>;
  /**
   * The paths that the machine agrees to add, compared letter by letter.
   */
  readonly there: readonly string[];
  readonly path: string;
  readonly added: readonly string[];
}

// The second and third case lie on either side of the limit of eight tries: from
// `/srv/2/3/4/5/6/7/8`, `/srv` is the eighth candidate, and with one more level it would be the
// ninth.
test.each<Case>([
  { machine: linux, there: ["/srv", "/srv/data"], path: "/srv/data", added: ["/srv/data"] },
  { machine: linux, there: ["/srv"], path: "/srv/2/3/4/5/6/7/8", added: ["/srv"] },
  { machine: linux, there: ["/srv"], path: "/srv/1/2/3/4/5/6/7/8", added: [] },
  { machine: linux, there: ["/"], path: "/new/notes.md", added: [] },
  { machine: linux, there: ["/"], path: "/new/..", added: [] },
  { machine: linux, there: ["/home/ada", "/home"], path: "/home/ada/new.md", added: [] },
  { machine: linux, there: ["/home", "/"], path: "/home/bob/new.md", added: [] },
  { machine: { home: "/var/home/ada" }, there: ["/var"], path: "/var/log/new", added: [] },
  { machine: windows, there: ["D:\\"], path: "D:\\new\\notes.md", added: [] },
  { machine: windows, there: ["\\\\nas\\all\\"], path: "\\\\nas\\all\\new", added: [] },
  { machine: windows, there: ["c:\\users\\ada"], path: "c:\\users\\ada\\new.md", added: [] },
  { machine: windows, there: ["D:\\data"], path: "D:/data/new.md", added: ["D:\\data"] },
])("of $there, $path opens $added", async ({ machine, there, path, added }) => {
  const { folder, added: opened } = await scriptedFolder(machine, there);
  const workspaces = { open: async () => folder };
  await reach({ workspaces }, { userId: "ada", workspaceId: folder.id }, path);
  expect(opened).toEqual(added);
});
