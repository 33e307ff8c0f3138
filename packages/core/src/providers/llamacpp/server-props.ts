import { isRecord, num, rec, str } from "../../loose-values.ts";

/** How a model's chat template lets its thinking be chosen. */
export type ThinkStyle = "toggle" | "effort";

/** What llama-server tells about a loaded model. */
export interface LlamaProps {
  readonly vision: boolean;
  readonly think?: ThinkStyle | undefined;
  readonly tools: "native" | "prompted";
  /** False on older servers, which don't say what the template can do. */
  readonly toolsDetected: boolean;
  readonly contextLength?: number | undefined;
  readonly modelPath?: string | undefined;
}

export function parseProps(answer: unknown): LlamaProps {
  const props = rec(answer);
  const caps = props.chat_template_caps;
  const toolsDetected = isRecord(caps);
  const takesTools = rec(caps).supports_tools === true || rec(caps).supports_tool_calls === true;
  return {
    vision: rec(props.modalities).vision === true,
    think: thinkStyle(str(props.chat_template) ?? ""),
    tools: takesTools || !toolsDetected ? "native" : "prompted",
    toolsDetected,
    contextLength:
      num(rec(props.default_generation_settings).n_ctx) || num(props.n_ctx) || undefined,
    modelPath: str(props.model_path),
  };
}

function thinkStyle(template: string): ThinkStyle | undefined {
  if (template.includes("enable_thinking")) return "toggle";
  return template.includes("reasoning_effort") ? "effort" : undefined;
}
