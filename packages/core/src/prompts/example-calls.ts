/*
 * Writes sample tool calls as a bulleted text for a prompt. Both exported functions format each
 * call with exampleCall and join the results with exampleList; one takes its inputs from the
 * offered tools, the other from the fixed artifact samples.
 */
import type { PromptContext } from "./prompt-context.ts";

const EXAMPLE_TOOLS: readonly string[] = [
  ...["Read", "Edit", "Write", "Bash", "Grep", "Glob", "TodoWrite", "AskUser", "artifact"],
];

const ARTIFACT_EXAMPLES = [
  {
    command: "create",
    identifier: "<short-kebab-case-id>",
    type: "html",
    title: "<title>",
    content: "<the complete HTML page>",
  },
  {
    command: "rewrite",
    identifier: "<the same id>",
    content: "<the complete new content>",
  },
] as const;

type Calls = Pick<PromptContext, "tools" | "promptedTools">;

/** How the offered tools are called, for models that do better with an example before them. */
export function toolExamples({ tools, promptedTools }: Calls): string {
  // A tool needs both a compact example and a place in EXAMPLE_TOOLS; the others vanish through
  // the empty array. The order is that of the offered tools.
  const calls = tools.flatMap(({ name, compactExample }) =>
    compactExample && EXAMPLE_TOOLS.includes(name)
      ? [exampleCall(name, compactExample, promptedTools)]
      : [],
  );
  // Without calls the heading would stand alone, so the whole text is empty.
  return calls.length > 0 ? exampleList(calls) : "";
}

export function artifactExamples({ promptedTools }: Calls): string {
  return exampleList(
    ARTIFACT_EXAMPLES.map((input) => exampleCall("artifact", input, promptedTools)),
  );
}

function exampleCall(name: string, input: object, prompted: boolean): string {
  // The same call reads `Read {...}` here, and as JSON with name and arguments inside tool_call
  // tags when tools are prompted.
  if (!prompted) return `${name} ${JSON.stringify(input)}`;
  return `<tool_call>${JSON.stringify({ name, arguments: input })}</tool_call>`;
}

const exampleList = (calls: readonly string[]) =>
  ["Example calls:", ...calls.map((call) => `- ${call}`)].join("\n");
