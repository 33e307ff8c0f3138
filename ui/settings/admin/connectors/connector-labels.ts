import type { McpServerConfig, McpServerStatus, McpTransport } from "@velmora/protocol/mcp";

export type ConnectorState = McpServerStatus["state"];

export const CONNECTOR_TYPE_LABELS: Readonly<Record<McpTransport, string>> = {
  http: "HTTP",
  sse: "SSE",
  stdio: "stdio",
};

export const CONNECTOR_STATUS_LABELS: Readonly<Record<ConnectorState, string>> = {
  connecting: "Connecting",
  ready: "Ready",
  error: "Error",
  disabled: "Off",
};

/** What a connector points at, on one line. */
export function connectorTarget({
  type,
  command,
  args,
  url,
}: Pick<McpServerConfig, "type" | "command" | "args" | "url">): string {
  return type === "stdio" ? [command, ...args].join(" ") : (url ?? "");
}

/** One that the backend has not tried yet counts as connecting. */
export const connectorState = (
  { enabled }: Pick<McpServerConfig, "enabled">,
  status: McpServerStatus | undefined,
): ConnectorState => (enabled ? (status?.state ?? "connecting") : "disabled");

/** A sign-in only matters while the connector doesn't work. */
export const connectorSignIn = (state: ConnectorState, status: McpServerStatus | undefined) =>
  state === "error" ? status?.signIn : undefined;
