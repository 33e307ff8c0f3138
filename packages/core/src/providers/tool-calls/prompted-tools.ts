/**
 * Tool calling in plain text, for models whose server offers none: the prompt describes the tools,
 * the history shows calls and results as tagged text, and calls are read out of the reply.
 */

import { escapeAttr } from "@velmora/protocol/escape-attr";
import type { Message, Part } from "@velmora/protocol/messages";
import { rec, str } from "../../loose-values.ts";
import { adapterOperations } from "../adapter-operations.ts";
import type { ChatRequest, ModelAdapter, StreamEvent, ToolDefinition } from "../model-adapter.ts";
import { textOf } from "../prompt-text.ts";
import { CALL_CLOSE, CALL_OPEN, PromptedToolParser } from "./prompted-tool-parser.ts";
import {
  createValidatorCache,
  INVALID_TOOL_CALL,
  type ValidatorLookup,
} from "./tool-input-validator.ts";

/**
 * Wraps an adapter so that it is only ever asked without tools. Tokens are counted on the same
 * rewritten request that is streamed, so the tool descriptions count too; an adapter that can't
 * count stays without `countTokens`. The validators are kept for the life of the wrapper.
 */
export function withPromptedTools(adapter: ModelAdapter): ModelAdapter {
  const { type, listModels, health, countTokens, planUsage } = adapterOperations(adapter);
  const validatorFor = createValidatorCache();
  return {
    type,
    listModels,
    health,
    planUsage,
    countTokens: countTokens && ((request) => countTokens(promptedRequest(request))),
    stream: (request) =>
      streamPrompted((prompted) => adapter.stream(prompted), request, validatorFor),
  };
}

/** @param ask streams the answer to a request without tools */
export async function* streamPrompted(
  ask: ModelAdapter["stream"],
  request: ChatRequest,
  validatorFor: ValidatorLookup = validators,
): AsyncGenerator<StreamEvent, void, undefined> {
  const parser = new PromptedToolParser(offeredTools(request), validatorFor);
  for await (const event of ask(promptedRequest(request))) {
    if (event.type === "text") {
      yield* parser.push(event.delta);
    } else if (event.type === "finish") {
      // This has to run before the finish event goes out and before `callCount` is read: the end
      // of the reply can still release text or complete a call whose closing tag never came.
      yield* parser.end(event.reason);
      const failed = event.reason === "error" || event.reason === "aborted";
      // A reply with a call reports "tool_use" whatever else ended it, such as "end". Only "error"
      // and "aborted" stand, so that a failure isn't taken for a finished tool call.
      yield parser.callCount > 0 && !failed ? { ...event, reason: "tool_use" } : event;
      return;
    } else {
      yield event;
    }
  }
}

/**
 * Serves callers that pass no lookup of their own. It is keyed by the schema object, so a schema
 * built anew for each request is compiled each time.
 */
const validators = createValidatorCache();

type PromptFields = Pick<ChatRequest, "system" | "messages" | "tools" | "toolChoice">;

/**
 * Answers a copy of the request with the tools moved into the system prompt, after the parts
 * already there. `tools` and `toolChoice` are cleared so that the adapter doesn't also offer them
 * in its own way.
 */
export function promptedRequest<Request extends PromptFields>(request: Request): Request {
  const tools = offeredTools(request);
  const toolBlock = tools.length > 0 ? [{ text: toolSpecPrompt(tools) }] : [];
  return {
    ...request,
    system: [...request.system, ...toolBlock],
    // Also without tools: earlier calls may stand in the history.
    messages: serializeHistory(request.messages),
    tools: undefined,
    toolChoice: undefined,
  };
}

/**
 * A choice of "none" outweighs the tools given. The prompt and the parser both ask here, so the
 * model is told of the same tools that its calls are checked against.
 */
function offeredTools({ tools, toolChoice }: PromptFields): readonly ToolDefinition[] {
  return toolChoice === "none" ? [] : (tools ?? []);
}

/**
 * The example is built from the tag constants that the history also uses, so the model sees one
 * form throughout. Sections are parted by blank lines.
 */
function toolSpecPrompt(tools: readonly ToolDefinition[]): string {
  return [
    "# Tools",
    "You can call the tools below. A call is written in exactly this format:",
    `${CALL_OPEN}{"name": "tool_name", "arguments": {"param": "value"}}${CALL_CLOSE}`,
    [
      "Rules:",
      `- Make at most one tool call per message, and stop writing right after ${CALL_CLOSE}.`,
      `- "arguments" must be a JSON object that matches the tool's schema.`,
      `- The result arrives in the next message as <tool_result name="tool_name" id="…">. Never write that tag yourself.`,
      "- When you need no tool, answer normally.",
    ].join("\n"),
    "## Available tools",
    ...tools.map(
      ({ name, description, inputSchema }) =>
        `### ${name}\n${description.trim()}\nArguments JSON Schema: ${JSON.stringify(inputSchema)}`,
    ),
  ].join("\n\n");
}

/** The conversation with its calls and results as text, in turns of the person and the model. */
function serializeHistory(messages: readonly Message[]): Message[] {
  // Filled as calls are passed, since a result carries only the id of its call. A result that
  // comes before its call, or without one, is named "unknown".
  const toolNames = new Map<string, string>();
  const output: Message[] = [];
  for (const message of messages) {
    const parts = message.parts.flatMap((part) => serializePart(part, toolNames));
    const role = message.role === "tool" ? "user" : message.role;
    const previous = output.at(-1);
    // Neighbours of one role become one message, as when a tool's result is followed by the user's
    // next text. `flatMap` made the parts a new array, so adding to it leaves the caller's
    // messages alone.
    if (previous?.role === role) previous.parts.push(...parts);
    else output.push({ ...message, role, parts });
  }
  return output;
}

function serializePart(part: Part, toolNames: Map<string, string>): Part[] {
  if (part.type === "tool_call") {
    toolNames.set(part.id, part.name);
    // A call that couldn't be read goes back as the model wrote it, so that it sees its fault.
    const raw = part.name === INVALID_TOOL_CALL ? str(rec(part.input).raw) : undefined;
    // A call without input is written with `{}`, to match the rule that "arguments" is an object.
    const call = raw ?? JSON.stringify({ name: part.name, arguments: part.input ?? {} });
    return [{ type: "text", text: CALL_OPEN + call + CALL_CLOSE }];
  }
  if (part.type === "tool_result") {
    // Names and ids may hold quotes, which would end the attribute early: `c"1` is written as
    // `c&quot;1`.
    const name = escapeAttr(toolNames.get(part.callId) ?? "unknown");
    const error = part.isError ? ' error="true"' : "";
    const open = `<tool_result name="${name}" id="${escapeAttr(part.callId)}"${error}>`;
    const text = `${open}\n${textOf(part.content)}\n</tool_result>`;
    // Images can't stand inside the text, so they follow the closed tag as parts of their own.
    return [{ type: "text", text }, ...part.content.filter((each) => each.type === "image")];
  }
  return [part];
}
