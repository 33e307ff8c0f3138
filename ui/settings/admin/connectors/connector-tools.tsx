/*
 * Shows the tools of a connector, or a sentence on why there are none. Rows appear whenever tools
 * are passed in, whatever the state; state and sign-in only matter for the sentence. A warning
 * goes above the rows when one rule blocks all tools or makes them all ask, since the rows then
 * limit what can be chosen.
 */
import type { McpServerConfig, McpServerStatus } from "@velmora/protocol/mcp";
import { SettingsSection } from "../../settings-section.tsx";
import type { ConnectorState } from "./connector-labels.ts";
import { ConnectorToolRow } from "./connector-tool-row.tsx";
import type { ToolRules } from "./use-tool-rules.ts";

interface ConnectorToolsProps {
  name: string;
  config: McpServerConfig;
  state: ConnectorState;
  signIn: McpServerStatus["signIn"];
  tools: McpServerStatus["tools"];
  rules: ToolRules;
}

export function ConnectorTools({ name, config, state, signIn, tools, rules }: ConnectorToolsProps) {
  return (
    <SettingsSection
      title="Tools"
      description="Switch a tool off to keep it from models. Tools ask before they run unless you always allow or block them."
    >
      {tools.length > 0 && (rules.forAll === "deny" || rules.forAll === "ask") && (
        <p className="text-sm text-warning-text">
          {rules.forAll === "deny"
            ? "A deny rule in Settings › Admin › Code blocks all its tools."
            : "An ask rule in Settings › Admin › Code makes all its tools ask."}
        </p>
      )}
      {tools.length > 0 ? (
        <ul aria-label={`Tools of ${name}`}>
          {tools.map((tool) => (
            <ConnectorToolRow
              key={tool.name}
              server={name}
              tool={tool}
              config={config}
              rules={rules}
            />
          ))}
        </ul>
      ) : (
        <p className="text-muted">{whyNoTools(state, signIn)}</p>
      )}
    </SettingsSection>
  );
}

/**
 * The order of the checks decides. Connecting and disabled come before the sign-in, so that is
 * only named for a connector that is on and no longer connecting. It goes before the error in
 * turn: a failed connector with an open sign-in is told to sign in.
 */
function whyNoTools(state: ConnectorState, signIn: McpServerStatus["signIn"]): string {
  if (state === "connecting") return "Connecting…";
  if (state === "disabled") return "Switch the connector on to see its tools.";
  if (signIn) return "Its tools show up once it’s signed in.";
  return state === "error" ? "Its tools show up once it connects." : "This server has no tools.";
}
