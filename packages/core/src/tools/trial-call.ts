import type { AgentTool, ToolCallContext, ToolOutput } from "./agent-tool.ts";

/** For tests: calls one of the tools as the turn loop does. */
export async function callTool(
  tools: readonly AgentTool[],
  name: string,
  input: unknown = {},
  context: Partial<ToolCallContext> = {},
): Promise<ToolOutput> {
  const tool = tools.find((each) => each.name === name);
  if (!tool) throw new Error(`There is no tool ${name}.`);
  return tool.run(input, {
    sessionId: "session",
    messageId: "message",
    callId: "call",
    signal: new AbortController().signal,
    emit: () => {},
    ...context,
  });
}

/** The same, with all that the model reads as one text. */
export async function trialCall(
  ...call: Parameters<typeof callTool>
): Promise<ToolOutput & { readonly text: string }> {
  const output = await callTool(...call);
  const texts = output.content.map((part) => (part.type === "text" ? part.text : `<${part.mime}>`));
  return { ...output, text: texts.join("\n") };
}
