/*
 * Turns a tool's step into the label, the extra and the detail of one row. The general wording
 * comes from `describeToolStep`, and the switch then picks by the tool's name what to keep of it
 * and what the row opens to. Commands have their own path, which reads the ending out of the
 * result's text. Tools without a case show their wording and the raw result.
 */
import type { Todo } from "@velmora/protocol/domain";
import type { ReactNode } from "react";
import { CommandBlock } from "../commands/command-block.tsx";
import type { ToolStep } from "../transcript-types.ts";
import { parseBashResult } from "./command-result.ts";
import { describeToolStep } from "./describe-tool-step.ts";
import { displayedToolCall } from "./displayed-tool-call.ts";
import { hasNavigatorNotes } from "./edit-step.tsx";
import { EditStepDetail } from "./edit-step-detail.tsx";
import { editVerb } from "./edit-verb.ts";
import { type FolderRoot, relativeToRoot } from "./file-paths.ts";
import { RawResult } from "./raw-result.tsx";
import { SavedMediaThumb } from "./saved-media-thumb.tsx";
import { SentMessageDetail } from "./sent-message-detail.tsx";
import { TodoList } from "./todo-list.tsx";
import { asList, asRecord, asString, toolResultPlainText } from "./tool-call-input.ts";
import { WebSearchResults } from "./web-search-results.tsx";

/** A tool's step as one row: its words, what stands behind them, and what the row opens to. */
export interface CompactToolRow {
  readonly label: string;
  readonly extra?: ReactNode;
  /**
   * May be empty: a web search has nothing to open to until its result is there.
   */
  readonly detail: ReactNode;
}

export function compactToolRow(step: ToolStep, root: FolderRoot): CompactToolRow {
  const { call, result } = step;
  const input = asRecord(call.input);
  const text = toolResultPlainText(result);
  // Null says that there is no result yet, which an empty text wouldn't: some descriptions choose
  // their words by it, such as "Save" or "Saved".
  const { verb, target, meta } = describeToolStep(
    displayedToolCall(step),
    result ? text : null,
    root,
  );
  const label = target ? `${verb} ${target}` : verb;
  const note = meta && <span className="text-muted">{meta}</span>;
  // The switch goes by the name in the call itself, while the words above come from what
  // `displayedToolCall` makes of the step.
  switch (call.name) {
    case "Bash":
      return commandRow(step);
    case "Edit":
    case "Write":
      return {
        label: `${editVerb(step)} ${relativeToRoot(asString(input.file_path), root)}`,
        extra: hasNavigatorNotes(step) && <span className="text-warning-text">Navigator note</span>,
        detail: <EditStepDetail step={step} />,
      };
    case "TodoWrite":
      return { label: verb, detail: <TodoList todos={todosOf(step)} running={false} /> };
    case "SendMessage":
      return { label: verb, extra: note, detail: <SentMessageDetail step={step} /> };
    case "WebSearch":
      return {
        label,
        extra: note,
        detail: result && <WebSearchResults text={text} failed={result.isError === true} />,
      };
    case "SaveImage":
    case "SaveVideo":
    case "SaveAudio":
      return {
        label,
        extra: result?.saved && <SavedMediaThumb saved={result.saved} />,
        detail: <RawResult step={step} />,
      };
    default:
      return { label, extra: note, detail: <RawResult step={step} /> };
  }
}

/** The list as a call set it; what has another shape than an item is left out. */
export function todosOf({ call }: ToolStep): Todo[] {
  return asList(asRecord(call.input).todos)
    .map(asRecord)
    .flatMap(({ content, status, activeForm }): Todo[] => {
      // The input is whatever the model sent, so the status is checked by value. An item with the
      // status "done" is dropped; one with "completed" stays.
      if (status !== "pending" && status !== "in_progress" && status !== "completed") return [];
      return [{ content: asString(content), status, activeForm: asString(activeForm) }];
    });
}

function commandRow({ call, result, output }: ToolStep): CompactToolRow {
  const { description, command } = asRecord(call.input);
  const ended = result && parseBashResult(toolResultPlainText(result));
  // Goes by truthiness, so exit code 0 shows nothing here, while code 2 gives "Exit code 2". A
  // note, as after a timeout, comes before either.
  const problem = ended?.note ?? (ended?.exitCode ? `Exit code ${ended.exitCode}` : null);
  // `??` matters for the output: a command that ended with empty output stays empty and doesn't
  // fall back to the text gathered while it ran.
  return {
    label: asString(description) || asString(command),
    extra: problem && <span className="text-danger-text">{problem}</span>,
    detail: (
      <CommandBlock
        split
        command={asString(command)}
        output={ended?.output ?? output ?? ""}
        live={!result}
      />
    ),
  };
}
