/*
 * Lets the model propose an MCP server as a connector, and adds it only after the person agrees.
 * The address is checked first, then one connector record is built that goes both onto the
 * approval card and to `add`, so the person approves the same values that are added. A bad
 * address, a denial and a failed add come back as error texts for the model. `report` words what
 * happened once the connector was added.
 */
import { randomBytes } from "node:crypto";
import { McpServerName } from "@velmora/protocol/mcp";
import { z } from "zod";
import type { AddedConnector, NewConnector } from "../../agent/tool-services.ts";
import { messageOf } from "../../message-of.ts";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import type { Approve } from "../approve.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

export interface AddConnectorDeps {
  readonly approve: Approve;
  /** Fails with a sentence. */
  readonly add: (sessionId: string, connector: NewConnector) => Promise<AddedConnector>;
}

const Input = z.object({
  name: McpServerName.describe("A short name for it and its tools, like `fusion-360`."),
  url: z.string().describe("Its http or https address, as the person gave it."),
  transport: z
    .enum(["http", "sse"])
    .optional()
    .describe(
      "Leave out: `sse` only for an older server that says so (its address usually ends in /sse).",
    ),
  reason: z.string().optional().describe("What it is for, in a sentence the person reads."),
});

export const createAddConnectorTool = ({ approve, add }: AddConnectorDeps): AgentTool =>
  defineTool({
    name: "AddConnector",
    description: describe,
    input: Input,
    readOnly: false,
    run: async ({ name, url, transport, reason = "" }, { sessionId, callId, signal }) => {
      const refuse = (sentence: string) => textOutput(sentence, true);
      // `URL.parse` gives null for text that isn't a URL instead of throwing. The `?.` in the next
      // check then yields undefined, so such text is refused along with other protocols such as
      // `ftp:`.
      const address = URL.parse(url.trim());
      if (address?.protocol !== "http:" && address?.protocol !== "https:") {
        return refuse("Give the http or https address of the MCP server.");
      }
      // The URL parser splits `user:password@host` into these two fields. Refusing here, ahead of
      // the approval, keeps such credentials out of both the card and the connector.
      if (address.username !== "" || address.password !== "") {
        return refuse(
          "Don't put credentials in the address: add it without them, and the person can add a key in Customize › Connectors.",
        );
      }

      // Eight random bytes make an id of 16 hex digits. A given transport wins; otherwise the end
      // of the path decides, so `/v1/sse` and `/sse/` give `sse` and `/mcp` gives `http`. A query
      // string has no say, since only `pathname` is tested.
      const connector: NewConnector = {
        id: randomBytes(8).toString("hex"),
        name,
        type: transport ?? (/\/sse\/?$/.test(address.pathname) ? "sse" : "http"),
        url: address.href,
      };
      const answer = await approve(
        sessionId,
        {
          callId,
          toolName: "AddConnector",
          input: { ...connector, reason: reason.trim() },
          reason: "The assistant wants to add a connector.",
          suggestedRule: "",
        },
        signal,
      );
      // Nothing has been added yet, so a denial needs no undoing. The person's own words go to the
      // model when there are some.
      if (answer.behavior === "deny") {
        return refuse(
          answer.message
            ? `The person declined to add ${name} and said: ${answer.message}`
            : `The person declined to add ${name}. Don't add it again unless they ask.`,
        );
      }
      try {
        // The `await` inside the `try` matters: without it a rejected `add` would not end up in
        // the `catch` below.
        return report(name, await add(sessionId, connector));
      } catch (error) {
        return refuse(`Could not add ${name}: ${messageOf(error)}`);
      }
    },
  });

/**
 * Only `ready` counts as success. In another state the connector has been added all the same, but
 * the result is marked as an error so that the model tells the person.
 */
function report(name: string, { where, state, error, tools }: AddedConnector) {
  if (state === "ready") {
    const offers =
      tools.length > 0
        ? `Its tools are offered from your next step: ${tools.join(", ")}.`
        : "It offers no tools.";
    return textOutput(`Added ${name} to ${where}. ${offers}`);
  }
  // Drops one final full stop, because the sentence below sets its own: "Timed out." becomes
  // "can't connect: Timed out. Tell the person".
  const why = error ? error.replace(/\.$/, "") : "it is still connecting";
  return textOutput(
    `Added ${name} to ${where}, but it can't connect: ${why}. Tell the person; they find it there.`,
    true,
  );
}

function describe({ tier }: ToolDescribeContext): string {
  if (tier === "compact") {
    return "Adds an MCP server by its address to the person's connectors, after they agree; its tools are offered from the next step.";
  }
  return descriptionLines(
    "Adds an MCP server (a connector) by its address to the person's connectors, so that you can use its tools. The person is asked first.",
    "- Use it when the person gives you an MCP server's address (it often ends in /mcp or /sse) or asks you to connect one: neither WebFetch nor the shell can use an MCP server's tools.",
    "- `name` names its tools (`mcp__<name>__<tool>`): up to 64 letters, digits, `-` and `_`, like `fusion-360`.",
    "- `url` is the address as it was given, localhost included: an address on the person's computer is reached there through their desktop app.",
    "- Its tools are offered from your next step on. When it can't connect, the result says why: tell the person.",
  );
}
