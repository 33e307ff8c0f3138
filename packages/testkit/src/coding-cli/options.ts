/*
 * Turns the command line into the settings of one run, or ends the process with code 1 and a
 * message. Parsing refuses unknown flags, the checks after it demand the mode that the
 * conversation can play, and only then are the prompt file and the tool server's configuration
 * read.
 */
import { readFileSync } from "node:fs";
import { parseArgs } from "node:util";
import { asObject, asText, parseJson } from "../model-server/json.ts";

export interface CliOptions {
  model: string;
  system: string;
  /**
   * Left out of the request when undefined.
   */
  effort: string | undefined;
  resume: string | undefined;
  /** False for a run that nobody can resume. */
  persistent: boolean;
  partial: boolean;
  /** The one tool server that was lent, and whether all of its tools may run unasked. */
  lent: { name: string; url: string; allowed: boolean } | undefined;
}

/** Reads the command line and ends the process over one that the real program refuses. */
export function readOptions(args: string[]): CliOptions {
  const { values } = parsed(args);
  if (!values.print) fail("only the print mode is scripted");
  if (values["input-format"] !== "stream-json" || values["output-format"] !== "stream-json")
    fail("only stream-json is scripted");
  if (!values.verbose) fail("When using --print, --output-format=stream-json requires --verbose");
  if (values.tools !== "") fail("only runs without the program's own tools are scripted");
  const file = values["system-prompt-file"];
  return {
    model: values.model ?? "default",
    system: file === undefined ? "" : readFileSync(file, "utf8"),
    effort: values.effort,
    resume: values.resume,
    persistent: !values["no-session-persistence"],
    partial: values["include-partial-messages"] ?? false,
    lent: lentServer(values["mcp-config"], values.allowedTools),
  };
}

/**
 * The return type `never` lets the compiler treat a checked condition as settled in the code after
 * the call.
 */
export function fail(message: string): never {
  console.error(`error: ${message}`);
  process.exit(1);
}

/**
 * `parseArgs` is strict by default and throws on a flag that isn't listed, such as `--color`. Some
 * flags, `strict-mcp-config` for one, are listed only so that they are accepted; `readOptions`
 * doesn't look at them.
 */
function parsed(args: string[]) {
  try {
    return parseArgs({
      args,
      options: {
        print: { type: "boolean", short: "p" },
        "input-format": { type: "string" },
        "output-format": { type: "string" },
        verbose: { type: "boolean" },
        "include-partial-messages": { type: "boolean" },
        model: { type: "string" },
        "system-prompt-file": { type: "string" },
        tools: { type: "string" },
        "strict-mcp-config": { type: "boolean" },
        "setting-sources": { type: "string" },
        "disable-slash-commands": { type: "boolean" },
        effort: { type: "string" },
        "mcp-config": { type: "string" },
        allowedTools: { type: "string" },
        "no-session-persistence": { type: "boolean" },
        resume: { type: "string" },
      },
    });
  } catch (error) {
    return fail(error instanceof Error ? error.message : String(error));
  }
}

function lentServer(config: string | undefined, allowed: string | undefined): CliOptions["lent"] {
  if (config === undefined) return undefined;
  // Only the first entry is used. An empty or unreadable configuration has none and is refused
  // below.
  const [entry] = Object.entries(asObject(asObject(parseJson(config)).mcpServers));
  const server = asObject(entry?.[1]);
  if (!entry || server.type !== "http") return fail("Invalid MCP configuration");
  // The permission must name the whole server: `mcp__app` allows the tools of `app`, while
  // `mcp__app__Read` doesn't count and leaves every call refused.
  return { name: entry[0], url: asText(server.url), allowed: allowed === `mcp__${entry[0]}` };
}
