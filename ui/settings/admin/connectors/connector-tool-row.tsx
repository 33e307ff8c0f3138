/*
 * Shows one tool of a connector with two separate settings: a switch for whether it is offered at
 * all, and a choice between allow, ask and block. The switch saves the connector's list of
 * disabled tools, while the choice goes through the shared rules object. A rule for the whole
 * connector narrows or locks the choice, and so does switching the tool off, but the switch itself
 * stays usable.
 */
import { type McpServerConfig, type McpServerStatus, mcpToolName } from "@velmora/protocol/mcp";
import { Ban, CheckCheck, Hand } from "lucide-react";
import { Badge } from "../../../kit/badge.tsx";
import { classNames } from "../../../kit/class-names.ts";
import { SegmentedControl, type SegmentedItem } from "../../../kit/segmented-control.tsx";
import { Switch } from "../../../kit/switch.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import type { ToolPolicy } from "./tool-permission-rules.ts";
import type { ToolRules } from "./use-tool-rules.ts";

const TOOL_POLICY_OPTIONS: readonly SegmentedItem<ToolPolicy>[] = [
  { value: "allow", label: "Always allow", icon: CheckCheck },
  { value: "ask", label: "Ask", icon: Hand },
  { value: "deny", label: "Block", icon: Ban },
];

interface ConnectorToolRowProps {
  server: string;
  tool: McpServerStatus["tools"][number];
  config: McpServerConfig;
  rules: ToolRules;
}

export function ConnectorToolRow({ server, tool, config, rules }: ConnectorToolRowProps) {
  const { name, description, readOnly } = tool;
  const off = useServerSetting<string[]>(["mcpServers", server, "disabledTools"], { toast: true });
  const isOn = !config.disabledTools.includes(name);
  // Rules go by a name made from server and tool, while disabledTools holds the tool's own name.
  // The two must not be mixed up.
  const rule = mcpToolName(server, name);
  const switchTool = (on: boolean) => {
    // The list is saved as a whole and names the tools that are off. Taking the name out first
    // serves both directions and keeps it from being listed twice: from [a, b], switching b on
    // gives [a], and switching it off gives [a, b].
    const rest = config.disabledTools.filter((one) => one !== name);
    void off.set(on ? rest : [...rest, name]);
  };
  // What holds for all tools of the connector goes before what is chosen for one.
  const options = TOOL_POLICY_OPTIONS.map((option) => ({
    ...option,
    disabled: option.value === "allow" && rules.forAll === "ask",
  }));
  return (
    <li className="framed-row flex flex-wrap items-center gap-x-3 gap-y-2 px-3.5 py-2.5">
      <div className={classNames("min-w-40 flex-1", !isOn && "opacity-60")}>
        <div className="flex min-w-0 items-center gap-2">
          <span className="font-name wrap-anywhere">{name}</span>
          {readOnly && <Badge>Read-only</Badge>}
        </div>
        {description && (
          <p title={description} className="line-clamp-2 text-sm text-muted">
            {description}
          </p>
        )}
      </div>
      <div className="ml-auto flex items-center gap-3">
        <SegmentedControl
          variant="icon"
          size="sm"
          aria-label={`When ${name} may run`}
          items={options}
          value={rules.policy(rule)}
          onValueChange={(policy) => rules.setPolicy(rule, policy)}
          disabled={!isOn || rules.forAll === "deny"}
        />
        <Switch aria-label={`Use ${name}`} checked={isOn} onCheckedChange={switchTool} />
      </div>
    </li>
  );
}
