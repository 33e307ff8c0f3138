/** Whether a tool comes from a connector, whose tools are named like `mcp__calendar__list`. */
export const isConnectorTool = ({ name }: { readonly name: string }): boolean =>
  name.startsWith("mcp__");
