import type { ToolCallPart, ToolResultPart } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import { CALL_CANCELLED, callFailed } from "@velmora/protocol/tool-texts";
import { isPlainObject } from "../../json-path.ts";
import { messageOf } from "../../message-of.ts";
import { INVALID_TOOL_CALL } from "../../providers/tool-calls/tool-input-validator.ts";
import { type DescribedTool, type ToolOutput, textOutput } from "../../tools/agent-tool.ts";
import { parseStringifiedArgs } from "./repair-input.ts";
import { inputProblems } from "./tool-input.ts";
import type { AccessVerdict, ToolCall, TurnOptions } from "./turn-options.ts";

/**
 * Runs the calls of one reply and answers their results in the order of the calls. Calls that only
 * read run side by side; any other waits for those before it, and those after it wait for it.
 */
export async function executeToolCalls(
  calls: readonly ToolCallPart[],
  options: TurnOptions,
  messageId: string,
): Promise<ToolResultPart[]> {
  const tools = new Map(callableTools(options).map((tool) => [tool.name, tool]));
  const results = new Map<ToolCallPart, ToolResultPart>();
  const run = async (call: ToolCallPart, tool: DescribedTool | undefined) => {
    results.set(call, toResult(call, await invoke(call, tool, options, messageId)));
  };

  let batch: Promise<void>[] = [];
  for (const call of calls) {
    const tool = tools.get(call.name);
    if (tool?.readOnly || tool?.concurrent) {
      batch.push(run(call, tool));
    } else {
      await allEnded(batch);
      batch = [];
      await run(call, tool);
    }
  }
  await allEnded(batch);
  return calls.flatMap((call) => results.get(call) ?? []);
}

/** What the model may call right now. */
export function callableTools(options: TurnOptions): readonly DescribedTool[] {
  return options.availableTools?.() ?? options.tools;
}

/** Takes one call from its check to its output. Whatever goes wrong becomes a text for the model. */
async function invoke(
  call: ToolCall,
  tool: DescribedTool | undefined,
  options: TurnOptions,
  messageId: string,
): Promise<ToolOutput> {
  if (call.name === INVALID_TOOL_CALL) return textOutput(unreadableCall(call.input), true);
  if (!tool) return textOutput(`Unknown tool "${call.name}".`, true);

  const checked = checkInput(call, tool);
  if (checked.problems !== undefined) {
    return textOutput(`Invalid input for ${call.name}: ${checked.problems}`, true);
  }
  const { call: valid } = checked;

  const verdict: AccessVerdict = (await options.authorize?.(valid, tool, messageId)) ?? {
    allow: true,
  };
  if (!verdict.allow) return textOutput(escapeTags(verdict.message), true);
  const { input = valid.input } = verdict;
  const problems = inputProblems(tool, input);
  if (problems) {
    const text = `A hook changed the input of ${call.name} into something invalid: ${problems}`;
    return textOutput(text, true);
  }
  // The person may have stopped the run during the calls before this one, or while being asked.
  if (options.signal.aborted) return textOutput(CALL_CANCELLED, true);

  const output = escaped(await runTool(valid, tool, input, options, messageId));
  return options.afterTool ? options.afterTool(valid, output) : output;
}

/** The call with an input that its tool accepts, repaired if need be, or what is wrong with it. */
function checkInput(
  call: ToolCall,
  tool: DescribedTool,
): { readonly call: ToolCall; readonly problems?: undefined } | { readonly problems: string } {
  const problems = inputProblems(tool, call.input);
  if (!problems) return { call };
  const input = parseStringifiedArgs(call.input, tool.inputSchema);
  return input && !inputProblems(tool, input) ? { call: { ...call, input } } : { problems };
}

async function runTool(
  call: ToolCall,
  tool: DescribedTool,
  input: unknown,
  { sessionId, signal, emit }: TurnOptions,
  messageId: string,
): Promise<ToolOutput> {
  try {
    return await tool.run(input, { sessionId, messageId, callId: call.id, signal, emit });
  } catch (error) {
    const reason = messageOf(error);
    return textOutput(callFailed(call.name, reason), true);
  }
}

function unreadableCall(input: unknown): string {
  const error = isPlainObject(input) ? input.error : undefined;
  const detail = typeof error === "string" ? error : "unparseable";
  return `Your tool call could not be parsed (${detail}). Emit exactly one well-formed call.`;
}

function escaped(output: ToolOutput): ToolOutput {
  const content = output.content.map((item) =>
    item.type === "text" ? { ...item, text: escapeTags(item.text) } : item,
  );
  return { ...output, content };
}

function toResult(call: ToolCall, output: ToolOutput): ToolResultPart {
  const { content, isError, generated, saved, edit } = output;
  return {
    type: "tool_result",
    callId: call.id,
    content: [...content],
    ...(isError && { isError }),
    ...(generated && { generated: [...generated] }),
    ...(saved && { saved }),
    ...(edit && { edit }),
  };
}

/** Waits for all, also when one fails: none may still be at work when its turn ends. */
async function allEnded(tasks: readonly Promise<void>[]): Promise<void> {
  const outcomes = await Promise.allSettled(tasks);
  for (const outcome of outcomes) if (outcome.status === "rejected") throw outcome.reason;
}
