/*
 * Runs the artifact tools against a repository on an in-memory database, so that the replies to
 * the model, the stored versions and the emitted events are checked together. `conversation` sets
 * up one chat session and hands out `call`, which goes through `trialCall`, and `latest`, which
 * reads back what was stored. Within a test the calls build on one another: versions count up and
 * refusals depend on what exists, so their order matters.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { expect, test } from "vitest";
import { ArtifactRepo } from "../../artifacts/artifact-repo.ts";
import { SessionRepo } from "../../sessions/session-repo.ts";
import { openDatabase } from "../../store/open-database.ts";
import type { AgentTool } from "../agent-tool.ts";
import { trialCall } from "../trial-call.ts";
import { createArtifactStateTool } from "./artifact-state-tool.ts";
import { contentArtifactTool } from "./content-artifact-tool.ts";
import { fileArtifactTool, typeForPath } from "./file-artifact-tool.ts";

/**
 * The repository's clock stands still at this value, so an age depends only on the clock given to
 * the reading tool.
 */
const NOW = 1_000_000;

/**
 * Takes a function instead of finished tools because they need the repository, which exists only
 * once the database and session are made.
 */
async function conversation(tools: (repo: ArtifactRepo) => AgentTool[]) {
  const database = openDatabase(":memory:");
  const { id: sessionId } = await new SessionRepo(database).create({ mode: "chat" });
  const repo = new ArtifactRepo(database, () => NOW);
  const shown: RunEvent[] = [];
  const emit = (event: RunEvent) => void shown.push(event);
  const call = async (name: string, input: object) =>
    (await trialCall(tools(repo), name, input, { sessionId, emit })).text;
  // Merges the artifact's row with its latest version, whose fields win where both have one. An
  // unknown identifier gives undefined.
  const latest = async (identifier: string) => {
    const found = await repo.findByIdentifier(sessionId, identifier);
    return found && { ...found, ...(await repo.latest(found.id)) };
  };
  return { call, latest, repo, shown, sessionId };
}

/**
 * Spelled out instead of taken from `ArtifactType`, so a change to the list of types shows up as a
 * failing test.
 */
const TYPES = "`type` is one of html, react, svg, mermaid, markdown, code.";

test("an artifact is created once, and changed with each later call", async () => {
  const { call, latest, shown } = await conversation((repo) => [contentArtifactTool(repo)]);
  const artifact = (command: string, input: object) =>
    call("artifact", { command, identifier: "page", ...input });
  // Has no type on purpose: `create` takes "svg" from the language, and then stores null as the
  // language.
  const page = { title: "Page", content: "aaa", language: "svg" };
  // All steps act on one artifact. The refused ones leave it at version 1 with "aaa", so the one
  // good update makes version 2. In "aaa" the passage "aa" is found at 0 and at 1, which counts as
  // twice although the two overlap.
  const steps: [string, object, string][] = [
    ["update", { old: "a", new: "b" }, 'No artifact "page" exists yet. Use create.'],
    [
      "create",
      { ...page, language: "python" },
      `create needs type, title and content; missing or invalid: type. ${TYPES}`,
    ],
    [
      "create",
      { type: "html" },
      `create needs type, title and content; missing or invalid: title, content. ${TYPES}`,
    ],
    ["create", { ...page, content: "x".repeat(500_001) }, "Content is too large for an artifact."],
    ["create", page, 'Created artifact "page" (version 1).'],
    ["create", page, 'An artifact "page" already exists. Use rewrite or update.'],
    ["update", { old: "a" }, "update needs old and new."],
    [
      "update",
      { old: "b", new: "" },
      "`old` was not found in the latest version. Copy it exactly, or use rewrite.",
    ],
    [
      "update",
      { old: "aa", new: "b" },
      "`old` occurs more than once. Include more surrounding text so it is unique.",
    ],
    [
      "update",
      { old: "", new: "b" },
      "`old` occurs more than once. Include more surrounding text so it is unique.",
    ],
    [
      "update",
      { old: "aaa", new: "$& ‹env>", title: "New" },
      'Updated artifact "page" (version 2).',
    ],
    ["rewrite", {}, "rewrite needs content."],
  ];
  for (const [command, input, text] of steps) expect(await artifact(command, input)).toBe(text);
  // `$&` must come out literally, not as the matched text, and `‹env>` is stored as `<env>`
  // because the tool passes the new text through `modelText`.
  const changed = { version: 2, title: "New", type: "svg", language: null, content: "$& <env>" };
  expect(await latest("page")).toMatchObject(changed);
  // One event for the creation and one for the good update; refusals emit nothing.
  expect(shown).toHaveLength(2);
});

test("a file is shown again only with what changed in it", async () => {
  const file = { content: "<p>", binary: false, truncated: false };
  // Hands out the same object on each call, so setting a field of `file` changes what the next
  // read finds.
  const runner = { call: async () => file as never };
  const { call, latest, shown } = await conversation((repo) => [
    fileArtifactTool(repo, { runner }),
  ]);
  const show = (path: string) => call("artifact", { file_path: path });
  expect(await show("site/index.html")).toBe(
    "Showing site/index.html beside the conversation (version 1).",
  );
  // Both paths lead to the identifier "site-index-html", so the second one finds the artifact of
  // the first and compares its text with that.
  expect(await show("site-index.html")).toBe(
    "site-index.html is unchanged since version 1, which is shown beside the conversation.",
  );
  file.content = "<b>";
  expect(await show("site/index.html")).toContain("(version 2)");
  expect(await latest("site-index-html")).toMatchObject({ type: "html", title: "index.html" });
  // The unchanged showing emits an event too, although it adds no version.
  expect(shown).toHaveLength(3);
  file.content = "x".repeat(500_001);
  expect(await show("long.txt")).toBe("long.txt is too large to show as an artifact.");
  // The content is still too long here, so this also checks that being binary is told before being
  // too large.
  file.binary = true;
  expect(await show("a.bin")).toBe("a.bin is a binary file; an artifact shows text.");
});

// An upper-case extension counts like a lower-case one, and a dot in a folder's name is no
// extension. "constructor" is a name that plain objects inherit, so a careless lookup in the table
// would find something for it.
test.each([
  ["a/B.HTM", "html", null],
  ["notes.md", "markdown", null],
  ["a.b/Makefile", "code", null],
  ["main.constructor", "code", "constructor"],
  ["main.py", "code", "py"],
])("%s is shown as %s", (path, type, language) => {
  expect(typeForPath(path)).toEqual({ type, language });
});

test("what the person set in a page is told, with its age and version", async () => {
  const { call, latest, repo, sessionId } = await conversation((repo) => [
    contentArtifactTool(repo),
    createArtifactStateTool(repo, { files: true, now: () => NOW + 90_000 }),
  ]);
  // Asks for "my/form" while the artifact is called "my-form": the tool has to find it by a path
  // as well.
  const read = () => call("ArtifactState", { artifact: "my/form" });
  expect(await read()).toBe('No artifact "my/form" has been shown in this conversation.');
  // Empty content is allowed for `create`; only leaving it out is refused.
  const form = { identifier: "my-form", type: "html", title: "Form", content: "" };
  await call("artifact", { command: "create", ...form });
  expect(await read()).toMatch(/^"Form" hasn't reported any state\./);
  // The state belongs to version 1. The rewrite after it makes version 2, so the answer has to
  // name both versions.
  repo.setState((await latest("my-form"))?.id ?? "", sessionId, 1, '{"size":2}');
  await call("artifact", { command: "rewrite", identifier: "my-form", content: "x" });
  // The reading clock is 90,000 ms ahead of the stored time, which is 1.5 minutes and is told as
  // 2.
  expect(await read()).toMatch(
    /\(2 min ago\).* version 1; the latest is version 2.*\n\{"size":2\}$/,
  );
  // Reading the state through the tool also marks it as seen.
  expect(repo.unseenStates(sessionId)).toEqual([]);
});
