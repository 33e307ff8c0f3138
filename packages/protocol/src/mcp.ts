/** Connectors: MCP servers whose tools the agent can call. */
import { z } from "zod";
import { keyedRecord } from "./keyed-record.ts";

export const McpServerName = z
  .string()
  .regex(/^[A-Za-z0-9_-]{1,64}$/, "Use up to 64 letters, digits, - and _.");
export type McpServerName = z.infer<typeof McpServerName>;

/** Other programs' files also use the protocol's own name for the second one. */
const OTHER_NAMES: ReadonlyMap<unknown, string> = new Map([["streamable-http", "http"]]);

export const McpTransport = z.enum(["stdio", "http", "sse"]);
export type McpTransport = z.infer<typeof McpTransport>;

// ---- The connectors of everybody ----

/**
 * A connector as the settings hold it, in Claude Code's shape. Its texts may hold references to
 * secrets and environment variables, filled in when the connector starts.
 */
export const McpServerConfig = z
  .object({
    type: z.preprocess((name) => OTHER_NAMES.get(name) ?? name, McpTransport.default("stdio")),
    command: z.string().min(1).optional(),
    args: z.array(z.string()).default(() => []),
    env: z.record(z.string(), z.string()).default(() => ({})),
    url: z.string().min(1).optional(),
    headers: z.record(z.string(), z.string()).default(() => ({})),
    enabled: z.boolean().default(true),
    /** Tools that models don't get, under the server's own names. */
    disabledTools: z.array(z.string()).default(() => []),
    /** The entry of the connector catalogue that it was set up from. */
    preset: z.string().optional(),
    auth: z.literal("oauth").optional(),
  })
  .refine(canBeReached, "stdio servers need a command; http and sse servers need a url.")
  .refine(canSignIn, "Only http and sse servers can sign in with OAuth.");
export type McpServerConfig = z.infer<typeof McpServerConfig>;

export const McpServerStatus = z.object({
  name: z.string(),
  type: McpTransport,
  state: z.enum(["connecting", "ready", "error", "disabled"]),
  error: z.string().optional(),
  tools: z.array(
    z.object({
      name: z.string(),
      description: z.string().optional(),
      readOnly: z.boolean(),
      enabled: z.boolean(),
    }),
  ),
  /** `legacy` needed the `initialize` handshake of the protocol's earlier revisions. */
  protocolEra: z.enum(["modern", "legacy"]).optional(),
  /**
   * When it lacks a valid sign-in, or one that allows all that was tried: `waiting` while a sign-in
   * page is open.
   */
  signIn: z.enum(["needed", "waiting"]).optional(),
  personal: z.boolean().optional(),
  /** The desktop device that a personal connector runs on. */
  device: z.string().optional(),
});
export type McpServerStatus = z.infer<typeof McpServerStatus>;

/** A connector found in Claude Code's files. Nothing is written until somebody saves it. */
export const McpImportEntry = z.object({
  name: McpServerName,
  config: McpServerConfig,
  /**
   * Where in `config` values look like credentials: ["env", NAME], ["headers", NAME], ["url"] or
   * ["args", INDEX].
   */
  secrets: z.array(z.array(z.string())),
  source: z.string(),
});
export type McpImportEntry = z.infer<typeof McpImportEntry>;

// ---- A person's own connectors ----

export const EnvName = z
  .string()
  .regex(/^[A-Za-z_][A-Za-z0-9_]{0,199}$/, "Letters, digits and _, not starting with a digit.");
export type EnvName = z.infer<typeof EnvName>;

export const HeaderName = z
  .string()
  .regex(/^[A-Za-z0-9!#$%&'*+.^_`|~-]{1,256}$/, "Not a header name.");
export type HeaderName = z.infer<typeof HeaderName>;

const PersonalConnectorId = z.string().regex(/^[a-z0-9]{1,32}$/);

const personalConnectorFields = {
  name: McpServerName,
  type: McpTransport,
  command: z.string().min(1).max(4096).optional(),
  args: z
    .array(z.string().max(8192))
    .max(200)
    .default(() => []),
  url: z.string().min(1).max(2048).optional(),
  enabled: z.boolean().default(true),
  disabledTools: z.array(z.string()).default(() => []),
  auth: z.literal("oauth").optional(),
};

/** As stored and listed: the values of its variables and headers are kept as a secret. */
export const PersonalConnector = z
  .object({
    ...personalConnectorFields,
    id: PersonalConnectorId,
    envKeys: z
      .array(EnvName)
      .max(100)
      .default(() => []),
    headerKeys: z
      .array(HeaderName)
      .max(50)
      .default(() => []),
  })
  .refine(canBeReached, "stdio connectors need a command; http and sse ones need a url.")
  .refine(canSignIn, "Only http and sse connectors can sign in with OAuth.");
export type PersonalConnector = z.infer<typeof PersonalConnector>;

/**
 * As a person's dialog sends it. A null value keeps the one saved before, a name left out is
 * removed. What is saved is a `PersonalConnector`, whose checks then apply.
 */
export const PersonalConnectorInput = z.object({
  ...personalConnectorFields,
  id: PersonalConnectorId.optional(),
  env: keyedRecord(EnvName, z.string().max(65_536).nullable()).default(() => ({})),
  headers: keyedRecord(HeaderName, z.string().max(16_384).nullable()).default(() => ({})),
});
export type PersonalConnectorInput = z.infer<typeof PersonalConnectorInput>;

export const PersonalConnectorView = z.object({
  connector: PersonalConnector,
  /** An admin's connector has the same name, so this one doesn't run. */
  clash: z.boolean(),
});
export type PersonalConnectorView = z.infer<typeof PersonalConnectorView>;

interface Connection {
  type: McpTransport;
  command?: string | undefined;
  url?: string | undefined;
  auth?: "oauth" | undefined;
}

function canBeReached({ type, command, url }: Connection): boolean {
  return (type === "stdio" ? command : url) !== undefined;
}

function canSignIn({ type, auth }: Connection): boolean {
  return type !== "stdio" || auth === undefined;
}

// ---- Names ----

/** The name under which models see a connector's tool. Different tools can end up with one name. */
export function mcpToolName(server: string, tool: string): string {
  const clean = (text: string) => text.replace(/[^A-Za-z0-9_-]/g, "_");
  return `mcp__${clean(server)}__${clean(tool)}`.slice(0, 64);
}

/** Whether a permission rule is about a tool: `mcp__server` and `mcp__server__*` cover all of a server's. */
export function mcpRuleCovers(rule: string, toolName: string): boolean {
  if (!toolName.startsWith("mcp__")) return false;
  if (rule.endsWith("__*")) return toolName.startsWith(rule.slice(0, -1));
  const isServer = rule.split("__").length === 2;
  return toolName === rule || (isServer && toolName.startsWith(`${rule}__`));
}

/** Whether a host name or address, with or without brackets, is this machine. */
export function isLoopbackHost(host: string): boolean {
  const name = host.replace(/^\[/, "").replace(/\]$/, "").toLowerCase();
  return (
    ["localhost", "::1", "0.0.0.0"].includes(name) ||
    name.endsWith(".localhost") ||
    /^127(\.\d{1,3}){3}$/.test(name)
  );
}
