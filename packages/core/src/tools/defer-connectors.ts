/*
 * Keeps the schemas of connectors' tools out of a request until the model loads them through
 * `ToolSearch`. `shouldDeferConnectors` measures whether they are big enough for that, and
 * `deferConnectors` builds the search tool and the filter behind `available`. Both work on one set
 * of loaded names, filled first from the history and then by each successful search. So
 * `available` has to be called again after a run to show what it loaded.
 */
import type { Message } from "@velmora/protocol/messages";
import { cutText } from "../cut-text.ts";
import { isPlainObject } from "../json-path.ts";
import { type DescribedTool, textOutput } from "./agent-tool.ts";
import { isConnectorTool } from "./connector-tool.ts";

/** The characters of connectors' tools above which a request only lists them. */
const DEFER_CONNECTORS_OVER = 24_000;
const SUMMARY_CHARS = 140;
/**
 * Goes into both the text the model reads and the schema's `maxItems`, so the two agree.
 */
const MAX_AT_ONCE = 3;

export interface DeferredConnectors {
  /** All tools, followed by the one that loads connectors' tools. */
  readonly tools: readonly DescribedTool[];
  /** What the model may see and call now. */
  readonly available: () => readonly DescribedTool[];
}

export function shouldDeferConnectors(tools: readonly DescribedTool[]): boolean {
  const texts = tools
    .filter(isConnectorTool)
    .flatMap(({ name, description, inputSchema }) => [
      name,
      description,
      JSON.stringify(inputSchema),
    ]);
  // The limit itself still passes: 24,000 characters give false, 24,001 give true.
  return texts.join("").length > DEFER_CONNECTORS_OVER;
}

/** Holds connectors' tools back until the model asks for them by name. */
export function deferConnectors(
  tools: readonly DescribedTool[],
  history: readonly Message[],
): DeferredConnectors {
  const connectorTools = tools.filter(isConnectorTool);
  if (connectorTools.length === 0) return { tools, available: () => tools };
  const loaded = loadedIn(history);
  // The search tool must get this very set, not a copy, or the filter below would never see what
  // it loads.
  const all = [...tools, toolSearch(connectorTools, loaded)];
  return {
    tools: all,
    // `ToolSearch` passes because its name lacks the connector prefix. A name from the history
    // whose tool is gone has no effect, since only present tools are filtered.
    available: () => all.filter((tool) => !isConnectorTool(tool) || loaded.has(tool.name)),
  };
}

function toolSearch(connectorTools: readonly DescribedTool[], loaded: Set<string>): DescribedTool {
  const known = new Set(connectorTools.map(({ name }) => name));
  const catalog = connectorTools.map(({ name, description }) => {
    // Line breaks would split an entry, and the catalog has one line for each tool.
    const summary = description.replace(/\s+/g, " ").trim();
    return `${name}: ${cutText(summary, SUMMARY_CHARS)}`;
  });
  const purpose = `Loads the full description and argument schema of connector tools, which you need before you can call them. Pick up to ${MAX_AT_ONCE} exact names from the catalog below; the tools become callable in your next reply. Loading neither runs a tool nor grants permission to.`;
  return {
    name: "ToolSearch",
    description: [purpose, ...catalog].join("\n"),
    inputSchema: {
      type: "object",
      properties: {
        names: {
          type: "array",
          items: { type: "string" },
          minItems: 1,
          maxItems: MAX_AT_ONCE,
          uniqueItems: true,
        },
      },
      required: ["names"],
      additionalProperties: false,
    },
    readOnly: true,
    run: async (input) => {
      const names = namesIn(input);
      // Checked for all names before the first is added, so a call with one wrong name loads
      // nothing.
      if (names.some((name) => !known.has(name))) {
        return textOutput(
          "Unknown connector tool. Use exact names from the ToolSearch catalog.",
          true,
        );
      }
      for (const name of names) loaded.add(name);
      return textOutput(
        `Loaded ${names.join(", ")}. Their full descriptions and argument schemas are available in the next reply.`,
      );
    },
  };
}

/** The tools that earlier runs loaded. */
function loadedIn(history: readonly Message[]): Set<string> {
  const parts = history.flatMap((message) => message.parts);
  // A call counts only if a result with its id exists and is no error. The ids are collected over
  // the whole history first, as a result stands in a later message than its call.
  const succeeded = new Set(
    parts.flatMap((part) => (part.type === "tool_result" && !part.isError ? part.callId : [])),
  );
  return new Set(
    parts.flatMap((part) =>
      part.type === "tool_call" && part.name === "ToolSearch" && succeeded.has(part.id)
        ? namesIn(part.input)
        : [],
    ),
  );
}

/**
 * Takes any value, since input from the history is untyped. A wrong shape gives an empty list, and
 * entries that aren't strings are dropped: `{ names: ["a", 1] }` gives `["a"]`.
 */
function namesIn(input: unknown): string[] {
  const names = isPlainObject(input) ? input.names : undefined;
  return Array.isArray(names) ? names.filter((name) => typeof name === "string") : [];
}
