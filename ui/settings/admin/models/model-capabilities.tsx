/*
 * Shows a model's abilities as badges; tool calling has one in each mode, even "none", while
 * vision, reasoning and free appear only where they apply.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { Badge } from "../../../kit/badge.tsx";

const toolModes = { native: "Tools", prompted: "Prompted tools", none: "No tools" } as const;

export function ModelCapabilities({ model }: { model: ModelInfo }) {
  const { tools, vision, reasoning } = model.capabilities;
  return (
    <span className="flex flex-wrap gap-1">
      <Badge tone={tools === "prompted" ? "warning" : "neutral"}>{toolModes[tools]}</Badge>
      {vision && <Badge>Vision</Badge>}
      {reasoning !== "none" && <Badge>Reasoning</Badge>}
      {model.free && <Badge tone="success">Free</Badge>}
    </span>
  );
}
