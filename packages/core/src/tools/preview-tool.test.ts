/*
 * Checks the preview tool on a real temporary workspace, the path test behind it on plain strings,
 * and the validation of the inline visual tool. The calls go through `trialCall`, so the
 * expectations are on the text that a model would read.
 */
import { symlink, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { trialWorkspace } from "../workspaces/trial-workspace.ts";
import { createInlineVisualTool } from "./inline-visual-tool.ts";
import { createPreviewTool, insideRoot } from "./preview-tool.ts";
import { trialCall } from "./trial-call.ts";

test("Preview opens addresses, and files of the folder", async () => {
  // The nested file makes `empty` a folder that has no index.html.
  const workspace = await trialWorkspace({
    "site/index.html": "",
    "notes.txt": "",
    "empty/x/y": "",
  });
  // Lies next to the workspace folder, so only the link created below leads to it from inside.
  const outside = join(dirname(workspace.root), "secret.html");
  await writeFile(outside, "");
  await symlink(outside, join(workspace.root, "link.html"));
  const tools = [createPreviewTool(workspace)];
  const open = async (page: string) => (await trialCall(tools, "Preview", { page })).text;
  const inPane = "in the browser pane beside the conversation";

  // Surrounding spaces are dropped, and a host with a port needs no scheme.
  expect(await open(" localhost:5173 ")).toBe(`Opened http://localhost:5173/ ${inPane}.`);
  expect(await open("site")).toMatch(`Opened site/index.html ${inPane}, with the files beside it`);
  expect(await open(`${workspace.root}/notes.txt`)).toMatch(/^Opened notes\.txt /);
  // The folder exists; the ENOENT is about the index page looked for in it.
  expect(await open("empty")).toMatch(/^Couldn't open empty: ENOENT/);
  // A bare host name without a port is taken for a file path, not for an address.
  expect(await open("example.com")).toMatch(/^Couldn't open example\.com: /);
  // The link's own name is inside the workspace, but where it leads decides.
  expect(await open("link.html")).toMatch(/^link\.html is outside the workspace \(/);
  expect(await open("file:///tmp/a.html")).toMatch(/use http:\/\/ or https:\/\/\.$/);
  expect(await open(" ")).toMatch(/^Name a page/);
});

// The cases cover a sibling folder that begins with the same letters, the root itself, and letter
// case, which is ignored with a drive letter and counts without one.
test.each([
  ["/work/site/a.html", "/work/", "site/a.html"],
  ["/workshop/a.html", "/work", null],
  ["/work", "/work", null],
  ["c:/work/proj/site/index.html", "C:\\Work\\proj", "site/index.html"],
  ["/Work/a.html", "/work", null],
])("%s seen from %s", (path, root, expected) => {
  expect(insideRoot(path, root)).toBe(expected);
});

test("an inline visual needs a title, a page and a description", async () => {
  const tools = [createInlineVisualTool()];
  const visual = { title: "Tides", html: "<svg></svg>", description: "How the moon pulls." };
  expect((await trialCall(tools, "inline_visual", visual)).text).toBe("Inline visual shown.");
  expect(await trialCall(tools, "inline_visual", { ...visual, title: "   " })).toMatchObject({
    isError: true,
    text: "Invalid inline visual: provide a title (1–120 characters), HTML (1–100000 characters), and description (1–1000 characters).",
  });
});
