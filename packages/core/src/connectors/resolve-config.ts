import type { McpServerConfig } from "@velmora/protocol/mcp";
import { AS_WRITTEN, interpolate, type Resolvers } from "../secrets/interpolate.ts";

/** Shorter values would be found in harmless texts. */
const MIN_SECRET_CHARS = 8;

/** The texts of a configuration with their references filled in. */
export interface ResolvedConfig {
  readonly env: Readonly<Record<string, string>>;
  readonly headers: Readonly<Record<string, string>>;
  /** Empty for a program. */
  readonly url: string;
}

export interface Resolution extends ResolvedConfig {
  /** What must not be shown wherever the server's texts go; the longest first. */
  readonly secrets: readonly string[];
  /** Why the connector can't start. */
  readonly failure: string | null;
}

export interface References {
  readonly secret: (id: string) => Promise<string | undefined>;
  readonly env: Readonly<Record<string, string | undefined>>;
  /** Leaves the variables of a program to the computer that runs it. */
  readonly deferEnv?: boolean | undefined;
}

export async function resolveConfig(
  config: Pick<McpServerConfig, "type" | "env" | "headers" | "url">,
  { secret, env, deferEnv = false }: References,
): Promise<Resolution> {
  const found: string[] = [];
  const missing = new Set<string>();
  const noted = (value: string | undefined) => {
    if (value) found.push(value);
    return value;
  };
  const here: Resolvers = {
    secret: async (id) => noted(await secret(id)),
    env: (name) => noted(env[name]),
  };
  const there: Resolvers = { ...here, env: () => AS_WRITTEN };
  const fill = async (text: string, resolvers = here) => {
    const filled = await interpolate(text, resolvers);
    for (const item of filled.missing) missing.add(item);
    return filled.value;
  };
  const fillAll = async (texts: Readonly<Record<string, string>>, resolvers = here) => {
    const filled: Record<string, string> = {};
    for (const [name, text] of Object.entries(texts)) filled[name] = await fill(text, resolvers);
    return filled;
  };

  const resolved = {
    env: await fillAll(config.env, deferEnv && config.type === "stdio" ? there : here),
    headers: await fillAll(config.headers),
    url: await fill(config.url ?? ""),
  };
  const values = [...found, ...Object.values(resolved.env), ...Object.values(resolved.headers)];
  return {
    ...resolved,
    secrets: toMask(values),
    failure: missing.size > 0 ? `Missing ${[...missing].map(inWords).join(", ")}.` : null,
  };
}

/** With a value like "Bearer x", "x" alone has to stay hidden too. */
function toMask(values: readonly string[]): string[] {
  const pieces = values.flatMap((value) => [value, ...value.split(/\s+/)]);
  return [...new Set(pieces)]
    .filter((piece) => piece.length >= MIN_SECRET_CHARS)
    .sort((one, other) => other.length - one.length);
}

function inWords(item: string): string {
  const secretId = /^secret:(.*)/.exec(item)?.[1];
  return secretId === undefined ? `the environment variable ${item}` : `the secret "${secretId}"`;
}
