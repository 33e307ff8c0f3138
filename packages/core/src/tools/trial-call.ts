import type { AgentTool, ToolCallContext, ToolOutput } from "./agent-tool.ts";

/** For tests: calls one of the tools as the turn loop does. */
export async function trialCall(
  tools: readonly AgentTool[],
  name: string,
  input: unknown,
  context: Partial<ToolCallContext> = {},
): Promise<ToolOutput & { readonly text: string }> {
  const tool = tools.find((each) => each.name === name);
  if (!tool) throw new Error(`There is no tool ${name}`);
  const output = await tool.run(input, {
    sessionId: "session",
    messageId: "message",
    callId: "call",
    signal: new AbortController().signal,
    emit: () => {},
    ...context,
  });
  const texts = output.content.map((part) => (part.type === "text" ? part.text : `<${part.mime}>`));
  return { ...output, text: texts.join("\n") };
}
