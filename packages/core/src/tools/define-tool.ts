import { z } from "zod";
import type { JsonSchema } from "../providers/model-adapter.ts";
import type { AgentTool, ToolCallContext, ToolOutput } from "./agent-tool.ts";

export interface ToolDefinition<Input> extends Omit<AgentTool, "inputSchema" | "run"> {
  readonly input: z.ZodType<Input>;
  /** What the model is told, where `input` takes more than that. */
  readonly toldInput?: z.ZodType;
  run(input: Input, context: ToolCallContext): Promise<ToolOutput>;
}

/** Makes a tool whose input is described once: for the model, and for `run`, which gets it typed. */
export function defineTool<Input>(definition: ToolDefinition<Input>): AgentTool {
  const { input, toldInput = input, run, ...facts } = definition;
  return {
    ...facts,
    inputSchema: toolSchema(toldInput),
    run: (given, context) => run(input.parse(given), context),
  };
}

/** How models are told what a tool takes. */
export function toolSchema(input: z.ZodType): JsonSchema {
  const { $schema: _, ...schema } = z.toJSONSchema(input, {
    override: ({ jsonSchema }) => {
      // Every integer has these limits; to a model they are noise.
      if (jsonSchema.maximum === Number.MAX_SAFE_INTEGER) delete jsonSchema.maximum;
      if (jsonSchema.minimum === Number.MIN_SAFE_INTEGER) delete jsonSchema.minimum;
    },
  });
  return schema;
}
