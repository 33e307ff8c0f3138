import { type McpServerConfig, McpServerName, type McpTransport } from "@velmora/protocol/mcp";
import type { z } from "zod";
import type { ConnectorSecrets } from "./connector-secrets.ts";

/** An environment variable of a program, or a header of the requests to a server. */
export interface ConnectorPair {
  name: string;
  value: string;
  /** Chosen by the person; until then the name decides. */
  secret?: boolean;
}

/** A connector as the person typed it. */
export interface ConnectorFormValues {
  name: string;
  type: McpTransport;
  url: string;
  command: string;
  /** One on each line. */
  args: string;
  /** Stay when the type changes. */
  pairs: readonly ConnectorPair[];
  oauth: boolean;
}

export const emptyConnectorForm: ConnectorFormValues = {
  name: "",
  type: "http",
  url: "",
  command: "",
  args: "",
  pairs: [],
  oauth: false,
};

export function connectorFormFromConfig(
  name: string,
  { type, url = "", command = "", args, env, headers, auth }: McpServerConfig,
): ConnectorFormValues {
  const pairs = Object.entries(type === "stdio" ? env : headers);
  return {
    name,
    type,
    url,
    command,
    args: args.join("\n"),
    pairs: pairs.map(([pair, value]) => ({ name: pair, value })),
    oauth: auth === "oauth",
  };
}

// ---- What may be wrong with it ----

export function connectorNameProblem(name: string, taken: ReadonlySet<string>): string | undefined {
  const trimmed = name.trim();
  if (!trimmed) return "Give it a name.";
  const { error } = McpServerName.safeParse(trimmed);
  if (error) return error.issues[0]?.message;
  return taken.has(trimmed) ? "There is a connector with this name already." : undefined;
}

export type ConnectorFormErrors = Partial<Record<"name" | "command" | "url" | "pairs", string>>;

export function validateServerConnectorForm(
  { name, type, command, url, pairs }: ConnectorFormValues,
  taken: ReadonlySet<string>,
): ConnectorFormErrors {
  const errors: ConnectorFormErrors = {};
  const nameProblem = connectorNameProblem(name, taken);
  if (nameProblem) errors.name = nameProblem;
  if (type === "stdio") {
    if (!command.trim()) errors.command = "Enter the command that starts the server.";
  } else if (!URL.canParse(url.trim()) && !hasReference(url)) {
    errors.url = "Enter the server’s URL, like https://example.com/mcp.";
  }
  if (pairs.some((pair) => !pair.name.trim() && pair.value.trim()))
    errors.pairs = "Every value needs a name.";
  return errors;
}

// ---- Values that are kept secret ----

/** Something that is filled in when the connector starts. */
export const hasReference = (value: string) => value.includes("${");

export const isSecretPair = ({ name, secret }: ConnectorPair) =>
  secret ?? /token|key|secret|passw|credential|auth/i.test(name);

export const shouldStoreSecret = (pair: ConnectorPair) =>
  isSecretPair(pair) && pair.value.trim() !== "" && !hasReference(pair.value);

// ---- What is saved ----

/** What the settings hold of a connector; what is left out gets its default there. */
export type ConnectorEntry = z.input<typeof McpServerConfig>;

/** The arguments of a program, one from each line. */
export const argumentLines = (text: string) =>
  text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);

/** The pairs that have a name, which comes without the blanks around it. */
export const namedPairs = <Pair extends { readonly name: string }>(pairs: readonly Pair[]) =>
  pairs.map((pair) => ({ ...pair, name: pair.name.trim() })).filter(({ name }) => name);

/**
 * @param secrets takes the values that the settings must not hold
 * @param keep what the form doesn't show of the connector that is edited
 */
export function connectorEntryFromForm(
  values: ConnectorFormValues,
  secrets: ConnectorSecrets,
  { enabled, disabledTools, preset }: Partial<McpServerConfig> = {},
): ConnectorEntry {
  const { type, oauth } = values;
  const url = values.url.trim();
  // The last one of a name counts.
  const pairs = [...new Map(namedPairs(values.pairs).map((pair) => [pair.name, pair])).values()];
  secrets.spare(url);
  for (const pair of pairs) if (!shouldStoreSecret(pair)) secrets.spare(pair.value);
  const texts = Object.fromEntries(
    pairs.map((pair) => [
      pair.name,
      shouldStoreSecret(pair) ? secrets.store(pair.name, pair.value) : pair.value,
    ]),
  );
  const kept = {
    ...(enabled !== undefined && { enabled }),
    ...(disabledTools && { disabledTools }),
    ...(preset && { preset }),
  };
  if (type === "stdio") {
    const args = argumentLines(values.args);
    return { type, command: values.command.trim(), args, env: texts, ...kept };
  }
  return { type, url, headers: texts, ...(oauth && { auth: "oauth" }), ...kept };
}
