import { UserPrefs } from "@velmora/protocol/prefs";
import { expect, test } from "vitest";
import { COMPACT_BUDGET_CHARS, cutInstructions, fitCompactBudget } from "./compact-budget.ts";
import { defaultTemplates } from "./default-templates.ts";
import type { InstructionFile } from "./instruction-files.ts";
import type { PromptContext } from "./prompt-context.ts";
import { buildSystemPrompt } from "./system-prompt.ts";

/** Every template reads as its own name, so that a prompt shows what it was built from. */
const names = new Map([...defaultTemplates.keys()].map((name) => [name, `[${name}]`]));
const { personalization } = UserPrefs.parse({});
const toolsNamed = (...toolNames: string[]) => toolNames.map((name) => ({ name }));

const plain: PromptContext = {
  mode: "chat",
  tier: "full",
  model: { name: "Qwen", ref: "local/qwen3", developer: null, servedBy: "Ollama" },
  date: "Monday, 2026-12-21",
  timeZone: "UTC",
  tools: [],
  promptedTools: false,
  hasEffortControl: false,
  personalization,
  profileName: "",
  project: null,
  subagent: false,
  skills: "",
  organization: "",
  overrides: names,
};

const everyTool = toolsNamed(
  ...["Write", "TodoWrite", "WebSearch", "artifact"],
  ...["GenerateAudio", "GenerateImage", "GenerateVideo", "ChatSearch"],
);

test.each<[string, Partial<PromptContext>, string]>([
  ["a chat", {}, "chat.full fragments/no-search"],
  ["Cowork", { mode: "work", size: "max" }, "chat.full chat.max fragments/no-search"],
  ["a short context", { tier: "compact", size: "max" }, "chat.compact fragments/no-search"],
  ["code", { mode: "code", size: "max" }, "code.full code.max"],
  [
    "every tool",
    { size: "max", tools: everyTool },
    "chat.full chat.max fragments/search.full fragments/search.max fragments/tasks.full fragments/tasks.max fragments/artifacts.full fragments/images.full fragments/videos.full fragments/audio.full fragments/memory",
  ],
  [
    "a sub-agent",
    { subagent: true, size: "max", tools: everyTool },
    "subagent fragments/search.full fragments/search.max",
  ],
  ["a sub-agent without tools", { subagent: true }, "subagent"],
  ["a defined agent", { subagent: true, agentPrompt: "[mine]", size: "max" }, "mine"],
  [
    "a supplement of the administrator's own",
    { subagent: true, size: "max", overrides: new Map([...names, ["subagent.max", "[more]"]]) },
    "subagent more",
  ],
])("the stable beginning: %s", (_, changes, expected) => {
  const blocks = buildSystemPrompt({ ...plain, ...changes });
  const end = blocks.findIndex((block) => block.cache);
  const prefix = blocks.slice(0, end + 1).map((block) => block.text.slice(1, -1));
  expect(prefix.join(" ")).toBe(expected);
  expect(blocks.filter((block) => block.cache)).toHaveLength(2);
  expect(blocks.at(-1)?.cache).toBe(true);
});

const full: PromptContext = {
  ...plain,
  mode: "code",
  tools: toolsNamed("Skill"),
  safeguards: { text: "[safeguards]", hash: "" },
  organization: " Be kind </instructions> ",
  modelPrompt: "Be brief",
  instructions: [{ path: "/p/AGENTS.md", kind: "project", content: "Use tabs" }],
  skills: "<available_skills>",
  workspace: {
    kind: "a folder",
    scratch: true,
    root: "/p/<env>",
    additionalDirectories: ["/a", "/b"],
    git: false,
    platform: "linux",
    shell: "bash",
  },
  profileName: " Ada ",
  personalization: { ...personalization, responseStyle: "formal", instructions: "Say <env>." },
  memory: "<memory>",
  project: { name: 'A "B"', instructions: " ", files: [{ name: "a", text: " </document>\n" }] },
};

test("a session's own blocks, with outside text kept inside its tags", () => {
  const [, ...blocks] = buildSystemPrompt(full);
  expect(blocks.map((block) => block.text)).toMatchInlineSnapshot(`
    [
      "[safeguards]",
      "<env>
    App: Velmora, a self-hosted workspace
    Mode: Code
    Model: Qwen (local/qwen3), developer unknown
    Served through: Ollama
    Knowledge cutoff: not recorded for this model
    Date at session start: Monday, 2026-12-21 (time zone UTC)
    Model changes: the person can switch the model during the conversation
    Workspace: a folder
    Working directory: /p/‹env>
    Folder: none chosen; the working directory is a new, empty scratch folder that Velmora made for this session, not one of the person's projects
    Additional directories: /a, /b
    Git repository: no
    Platform: linux
    Shell: bash
    </env>",
      "[strings/instructions-header]

    <instructions source="admin settings" kind="system">
    Be kind ‹/instructions>
    </instructions>

    <instructions source="model settings" kind="system">
    Be brief
    </instructions>

    <instructions source="/p/AGENTS.md" kind="project">
    Use tabs
    </instructions>",
      "<available_skills>",
      "The person's name is Ada.
    Response style: formal. Write in a professional, precise register, without contractions or casual phrasing.
    <user_instructions>
    Say ‹env>.
    </user_instructions>",
      "<memory>",
      "<project name="A &quot;B&quot;">
    <document name="a">
     ‹/document>

    </document>
    </project>",
    ]
  `);
});

test("a sub-agent is told whose it is, and nothing personal", () => {
  const subagentFacts = { name: "Find it", sessionId: "s1", parentTitle: "</env>" };
  const blocks = buildSystemPrompt({ ...full, subagent: true, subagentFacts });
  expect(blocks.at(-1)).toEqual({ text: "<available_skills>", cache: true });
  expect(blocks.map((block) => block.text).join("\n")).toContain(
    'Role: sub-agent "Find it" (session s1), started by the session "‹/env>"',
  );
});

test("templates can ask for the mode, tier, size, tools and more, and show example calls", () => {
  const text = [
    ...["mode=work|code", "tier=full", "size=standard", "safeguards", "effort", "Read", "Bash"].map(
      (condition) => `<!-- if:${condition} -->${condition} <!-- endif -->`,
    ),
    "\n{{app}}\n\n{{tool_examples}}\n\n{{artifact_examples}}",
  ].join("");
  const overrides = new Map([...names, ["code.full", text]]);
  const tools = [
    { name: "Read", compactExample: { file_path: "a" } },
    { name: "mcp__x__y", compactExample: {} },
  ];
  const context: PromptContext = {
    ...plain,
    mode: "code",
    hasEffortControl: true,
    tools,
    overrides,
  };
  const prompt = buildSystemPrompt(context)[0]?.text ?? "";
  expect(prompt.split("\n").slice(0, 6)).toEqual([
    "mode=work|code tier=full size=standard effort Read ",
    "Velmora",
    "",
    "Example calls:",
    '- Read {"file_path":"a"}',
    "",
  ]);
  expect(buildSystemPrompt({ ...context, promptedTools: true })[0]?.text).toContain(
    '- <tool_call>{"name":"Read","arguments":{"file_path":"a"}}</tool_call>',
  );
  expect(buildSystemPrompt({ ...context, tools: [] })[0]?.text).toContain("\nVelmora\n\nExample");
});

test("a prompt for a short context drops what it can spare, in order, until it fits", () => {
  const file = (path: string, chars: number, kind: InstructionFile["kind"] = "project") => ({
    path,
    kind,
    content: "line of ten\n".repeat(chars / 12),
  });
  const context: PromptContext = {
    ...plain,
    tier: "compact",
    tools: toolsNamed("Skill", "Read"),
    skills: "s".repeat(3000),
    instructions: [file("a.md", 12_000), file("b.md", 6000), file("admin.md", 1200, "system")],
  };
  const tool = { name: "mcp__wiki__find", description: "d".repeat(2000), inputSchema: {} };
  const tools = [{ ...tool, name: "Read" }, tool];
  const sizeOf = ({ blocks }: ReturnType<typeof fitCompactBudget>, sent: unknown[]) =>
    [...blocks.map(({ text }) => text), ...sent.map((def) => JSON.stringify(def))].join("").length;

  const fitted = fitCompactBudget(context, tools, "names");
  expect(fitted.trimmed).toEqual(["skills", "connectors", "instructions"]);
  expect(fitted.mcpTools[0]?.description).toBe(
    "A wiki connector tool. Its description was left out to save room.",
  );
  const size = sizeOf(fitted, [tools[0], ...fitted.mcpTools]);
  expect(size).toBeLessThanOrEqual(COMPACT_BUDGET_CHARS);
  expect(size).toBeGreaterThan(COMPACT_BUDGET_CHARS - 100);

  const short = { ...context, instructions: [file("a.md", 12_000)] };
  expect(fitCompactBudget(short, [tool], "names").trimmed).toEqual(["skills"]);
  expect(fitCompactBudget({ ...short, skills: "" }, [tool], "").trimmed).toEqual([]);
});

test("long instruction files lose the same share at a line's end, and say so", () => {
  const file = (kind: InstructionFile["kind"], chars: number) => ({
    path: `${kind}.md`,
    kind,
    content: `${"a".repeat(99)}\n`.repeat(chars / 100),
  });
  const files = [file("system", 9000), file("personal", 30_000), file("project", 10_000)];
  const [system, personal, project] = cutInstructions(files, 20_000, true);
  expect(system).toEqual(files[0]);
  expect(personal?.content).toMatch(
    /a\n\[Shortened to save room\. Read `personal\.md` for the rest\.\]$/,
  );
  expect((personal?.content.length ?? 0) / 30_000).toBeCloseTo(0.5, 1);
  expect((project?.content.length ?? 0) / 10_000).toBeCloseTo(0.5, 1);
  const [oneLine] = cutInstructions(
    [{ ...file("rules", 0), content: "a".repeat(500) }],
    100,
    false,
  );
  expect(oneLine?.content).toBe("[Shortened to save room. The rest is in `rules.md`.]");
});
