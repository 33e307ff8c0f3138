import { mkdir, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { NodeWorkspaceFs } from "../fs/local-files.ts";
import { trialFolder } from "../trial-folder.ts";
import { resolveGuards } from "./guards.ts";
import { loadTemplateOverrides, render, renderNote, template } from "./template.ts";

const known: Record<string, boolean> = { yes: true, no: false };
const guarded = (text: string) => resolveGuards(text, (name) => known[name] ?? "unknown", "t");

test.each([
  ["a block that holds", "a\n  <!-- if:yes -->\nb\n<!-- endif -->\nc", "a\nb\nc"],
  [
    "a block that doesn't",
    "a\n<!-- if:no -->\nb <!-- if:what -->x<!-- endif -->\n<!-- endif -->\nc",
    "a\nc",
  ],
  ["passages", "a<!-- if:yes --> b<!-- endif --><!-- if:no --> c<!-- endif --> d", "a b d"],
  [
    "joined and negated",
    "<!-- if:!no&yes -->a<!-- endif --><!-- if:!yes&no -->b<!-- endif -->",
    "a",
  ],
  ["a false term before an unknown one", "a<!-- if:no&what -->b<!-- endif -->", "a"],
  ["a passage without an end", "<!-- if:yes --> a", "<!-- if:yes --> a"],
  ["a list that lost an item", "1. a\n<!-- if:no -->\n2. b\n<!-- endif -->\n3. c", "1. a\n2. c"],
  ["a list broken by a blank line", "1. a\n\n2. b\n3. c", "1. a\n\n1. b\n2. c"],
  ["blank lines left over", "a\n\n<!-- if:no -->\nb\n<!-- endif -->\n\n\nc", "a\n\nc"],
  ["guards with carriage returns", "<!-- if:yes -->\r\na\r\n<!-- endif -->\r\n", "a\r\n"],
])("guards: %s", (_, text, expected) => {
  expect(guarded(text)).toBe(expected);
});

test.each([
  ["<!-- if:no -->\n<!-- if:yes -->\n<!-- endif -->", "Nested guard in prompt template t"],
  ["<!-- endif -->", "Unmatched <!-- endif --> in prompt template t"],
  ["<!-- if:yes -->\na", "Unclosed guard in prompt template t"],
  ["<!-- if:yes&!what -->a<!-- endif -->", 'Unknown condition "!what" in prompt template t'],
])("a malformed guard is an error: %j", (text, message) => {
  expect(() => guarded(text)).toThrow(new Error(message));
});

test("placeholders are filled once, literally, and other braces stay", () => {
  const text = " {{a}} {{missing}}{{constructor}}{{ a }} {{a-b}} {a}\n";
  expect(render(text, { a: "$& {{b}}", b: "B" })).toBe("$& {{b}} {{ a }} {{a-b}} {a}");
});

test("a note's guards ask for its variables and the offered tools", () => {
  const overrides = new Map([
    ["notes/t", "{{plan}}<!-- if:plan -->!<!-- endif --><!-- if:Agent --> agents<!-- endif -->"],
  ]);
  expect(renderNote("notes/t", { plan: "go" }, overrides, ["Agent"])).toBe("go! agents");
  expect(renderNote("notes/t", { plan: "" }, overrides, ["Read"])).toBe("");
  expect(() => renderNote("notes/t", { plan: "" }, overrides)).toThrow('"Agent"');
  expect(() => renderNote("notes/t", {}, overrides, [])).toThrow('"plan"');
  expect(() => template("notes/none", overrides)).toThrow("Unknown prompt template notes/none");
});

test("overrides are the Markdown files at any depth that hold a text", async () => {
  const folder = trialFolder();
  const texts = {
    "chat.full.md": " Hi\n",
    "notes/date.md": "Day",
    "notes/git.md": " \n",
    "a.txt": "a",
  };
  for (const [path, text] of Object.entries(texts)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
  const files = new NodeWorkspaceFs();
  const overrides = await loadTemplateOverrides(files, folder);
  expect(Object.fromEntries(overrides)).toEqual({ "chat.full": " Hi\n", "notes/date": "Day" });
  await rm(folder, { recursive: true });
  expect(await loadTemplateOverrides(files, folder)).toEqual(new Map());
});
