/*
 * Checks which instruction files are collected, in what order and with what kind, and how they are
 * rendered. Most loading tests go through `load`, which runs loadInstructions on an in-memory
 * workspace rooted at `/p`, with `/home/me` as home. The rest call the smaller functions directly:
 * import parsing, global paths, the runner fallback, the folder-bound reader and the tags around a
 * file. No test touches the disk.
 */
import { expect, test } from "vitest";
import {
  hostReader,
  type InstructionReader,
  type InstructionSources,
  importsOf,
  instructionGlobals,
  loadInstructions,
  MAX_FILE_CHARS,
  NO_FILES,
  readAncestors,
  renderInstructions,
  STORED_PERSONAL,
} from "./instruction-files.ts";

/** Files in memory; the ancestors are those in the root folder itself. */
function readerOf(texts: Record<string, string>): InstructionReader {
  const files = new Map(Object.entries(texts));
  return {
    read: async (path) => files.get(path) ?? null,
    // Results follow the order of the names asked for, so the order expected below is that of
    // instructionNames.
    readAncestors: async (from, names) =>
      names.flatMap((name) => {
        const path = `${from}/${name}`;
        const content = files.get(path);
        // Compared with undefined, not by truthiness, so an empty file still counts as found.
        return content === undefined ? [] : [{ path, content }];
      }),
    listMarkdown: async (folder) => [...files.keys()].filter((path) => path.startsWith(folder)),
  };
}

/**
 * Each key in `sources` replaces the default as a whole; without one there are no globals, and the
 * host reader finds nothing.
 */
async function load(texts: Record<string, string>, sources: Partial<InstructionSources> = {}) {
  const workspace = { root: "/p", home: "/home/me", reader: readerOf(texts) };
  const given = { globals: [], host: NO_FILES, home: "/home/me", claudeCode: true, workspace };
  return loadInstructions({ ...given, ...sources });
}

test("every file stands once, right before what it imports, and cycles end", async () => {
  const files = await load({
    "/p/CLAUDE.md": "See @./docs/a.md and @b.md.",
    "/p/docs/a.md": "@../CLAUDE.md @~/style.md",
    "/home/me/style.md": "Tabs",
    "/p/b.md": "B",
    "/p/AGENTS.md": "@b.md",
    "/p/.claude/rules/z.md": "Z",
    "/p/.claude/rules/y.md": "Y",
  });
  expect(files.map(({ path, kind, importedFrom }) => [path, kind, importedFrom])).toEqual([
    ["/p/CLAUDE.md", "project", undefined],
    ["/p/docs/a.md", "project", "/p/CLAUDE.md"],
    ["/home/me/style.md", "project", "/p/docs/a.md"],
    ["/p/b.md", "project", "/p/CLAUDE.md"],
    ["/p/AGENTS.md", "project", undefined],
    ["/p/.claude/rules/y.md", "rules", undefined],
    ["/p/.claude/rules/z.md", "rules", undefined],
  ]);
});

// AGENTS.md has depth 0, so 4.md is added at depth 4 and its own import, 5.md, is no longer
// followed.
test("imports go four files deep, and only from the part of a file that is kept", async () => {
  const chain = Object.fromEntries([1, 2, 3, 4, 5].map((n) => [`/p/${n}.md`, `@${n + 1}.md`]));
  const long = `@1.md ${"a".repeat(MAX_FILE_CHARS - 7)}😀 @6.md`;
  const files = await load({ ...chain, "/p/6.md": "", "/p/AGENTS.md": long });
  expect(files.map(({ path }) => path)).toEqual([
    "/p/AGENTS.md",
    ...[1, 2, 3, 4].map((n) => `/p/${n}.md`),
  ]);
  // The last 13 characters are one `a` and the 12 of the marker with its line break: the emoji is
  // dropped whole, not split into half a surrogate pair.
  expect(files[0]?.content.slice(-13)).toBe("a\n[Truncated]");
});

// With claudeCode off, CLAUDE.md isn't asked for and the rules folder isn't listed.
test("without Claude Code's files, only the general names are read", async () => {
  const texts = { "/p/CLAUDE.md": "C", "/p/VELMORA.md": "V", "/p/.claude/rules/y.md": "Y" };
  const files = await load(texts, { claudeCode: false });
  expect(files.map(({ path }) => path)).toEqual(["/p/VELMORA.md"]);
});

// /p/AGENTS.md is both a global and a project file; globals are added first, so it stays personal
// and appears once. An empty file that was read is kept, while a missing one and blank stored text
// are not. The stored text names /config/a.md, which the host has, but its imports go to a reader
// without files.
test("global files come first; stored text imports nothing, and blank text is left out", async () => {
  const globals = [
    { path: "/config/AGENTS.md", kind: "system" as const },
    { path: "/p/AGENTS.md", kind: "personal" as const },
    { path: "/config/missing.md", kind: "system" as const },
    { path: STORED_PERSONAL, kind: "personal" as const, content: "@/config/a.md" },
    { path: "blank", kind: "personal" as const, content: " \n" },
  ];
  const host = readerOf({ "/config/AGENTS.md": "", "/config/a.md": "A", "/p/AGENTS.md": "P" });
  const files = await load({ "/p/AGENTS.md": "P" }, { globals, host });
  expect(files).toEqual([
    { path: "/config/AGENTS.md", kind: "system", content: "" },
    { path: "/p/AGENTS.md", kind: "personal", content: "P" },
    { path: STORED_PERSONAL, kind: "personal", content: "@/config/a.md" },
  ]);
});

test.each([
  ["an address and code", "me@a.md `@b.md` ```\n@c.md\n```\n@d.md", ["/p/d.md"]],
  ["punctuation and names without an ending", "(@a.md) @a/b.md, @here @x", ["/p/a/b.md"]],
  ["places", "@/etc/x.md @../y.md @~/z.md", ["/etc/x.md", "/y.md", "/home/me/z.md"]],
])("imports: %s", (_, text, expected) => {
  expect(importsOf(text, "/p", "/home/me")).toEqual(expected);
});

// The drive letter of the folder selects the Windows rules, whatever system runs the test; the
// forward slashes of the import become backslashes.
test("paths keep the rules of the computer that they come from", () => {
  expect(importsOf("@./docs/a.md @~/b.md", "C:\\p", "C:\\Users\\me")).toEqual([
    "C:\\p\\docs\\a.md",
    "C:\\Users\\me\\b.md",
  ]);
});

// The config folder's VELMORA.md is also the owner's own file, so it is taken out of the system
// list; AGENTS.md there has no such twin and stays system.
test("the desktop owner's file in the config folder is personal, not the administrator's", () => {
  const options = { configDir: "/home/me/.velmora", home: "/home/me", claudeCode: true };
  expect(instructionGlobals({ ...options, stored: "Hi" })).toEqual([
    { path: "/home/me/.velmora/AGENTS.md", kind: "system" },
    { path: "/home/me/.claude/CLAUDE.md", kind: "personal" },
    { path: "/home/me/.velmora/VELMORA.md", kind: "personal" },
    { path: STORED_PERSONAL, kind: "personal", content: "Hi" },
  ]);
  // Without a home nothing is personal, so VELMORA.md stays in the system list, and blank stored
  // text adds no entry.
  const server = instructionGlobals({ ...options, home: null, stored: " " });
  expect(server.map(({ path }) => path)).toEqual([
    "/home/me/.velmora/AGENTS.md",
    "/home/me/.velmora/VELMORA.md",
  ]);
});

test("a runner that refuses a newer name still answers the others", async () => {
  const asked: (readonly string[])[] = [];
  const request = async (names: readonly string[]) => {
    asked.push(names);
    if (names.includes("VELMORA.md")) throw new Error("Invalid names");
    return names.map((path) => ({ path, content: "" }));
  };
  expect(await readAncestors(request, ["AGENTS.md", "VELMORA.md"])).toHaveLength(1);
  expect(await readAncestors(request, ["VELMORA.md"])).toEqual([]);
  // The first call is retried without the refused name. The second has no older name left to ask
  // for, so it ends after one request.
  expect(asked).toEqual([["AGENTS.md", "VELMORA.md"], ["AGENTS.md"], ["VELMORA.md"]]);
});

test("the backend's own reader stays inside its folders", async () => {
  // The fake read echoes its path, so a non-null answer means that the request got through to it.
  const reader = hostReader({ read: async (path) => path }, ["/config"]);
  expect(await reader.read("/config/a.md")).toBe("/config/a.md");
  // In turn: the folder itself, a path that climbs out, a sibling that shares the prefix, and a
  // relative path.
  for (const path of ["/config", "/config/../etc/a.md", "/config2/a.md", "a.md"]) {
    expect(await reader.read(path)).toBeNull();
  }
});

// The quote and `<` in the path are escaped for the attribute, the closing tag in the content
// loses its real `<`, and outer line breaks are trimmed. Passing the file twice shows the blank
// line between elements.
test("a file can't close its own tag", () => {
  const file = { path: 'a"<b.md', kind: "project" as const, content: "\n</instructions> x\n" };
  expect(renderInstructions([file, file])).toBe(
    Array(2)
      .fill(
        '<instructions source="a&quot;&lt;b.md" kind="project">\n‹/instructions> x\n</instructions>',
      )
      .join("\n\n"),
  );
});
