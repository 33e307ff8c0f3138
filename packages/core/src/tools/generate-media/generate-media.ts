import type { ToolCallContext, ToolOutput } from "../agent-tool.ts";

/** The service behind a tool that makes media: it does all the work and words every outcome. */
export type GenerateMedia<Input> = (input: Input, context: ToolCallContext) => Promise<ToolOutput>;
