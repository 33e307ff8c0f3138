/*
 * Puts a tool call into words: a verb, a target and sometimes a short note. `describeToolStep`
 * looks up the call's name in a table of functions, which read the untyped input through the `as…`
 * helpers. The result is null until there is one, and several entries choose their verb or leave
 * out the note by that. The functions after the table draw the notes from the result's text,
 * mostly by counting.
 */
import type { ToolCallPart } from "@velmora/protocol/messages";
import { pageAddress } from "@velmora/protocol/preview";
import {
  LISTING_CUT,
  NO_SEARCH_RESULTS,
  parseSendMessageResult,
} from "@velmora/protocol/tool-texts";
import { firstStringValue } from "../first-string-value.ts";
import { computerActions, computerActionText } from "./computer-actions.ts";
import { countLabel } from "./count-words.ts";
import { describeBrowserStep } from "./describe-browser-step.ts";
import { type FolderRoot, folderLabel, relativeToRoot } from "./file-paths.ts";
import { globResultMeta, grepResultMeta } from "./search-counts.ts";
import { parseSearchResults } from "./search-results.ts";
import { recipientPhrase } from "./session-words.ts";
import { asList, asRecord, asString, type ToolInput } from "./tool-call-input.ts";

/** One step as a line: "Read", "src/app.ts", "48 lines". */
export interface StepDescription {
  readonly verb: string;
  readonly target: string;
  /**
   * Undefined when there is nothing to add, so that no empty note is drawn.
   */
  readonly meta?: string | undefined;
}

/** Says what a call did. `result` is its text, or null while there is none. */
export function describeToolStep(
  call: ToolCallPart,
  result: string | null,
  root: FolderRoot,
): StepDescription {
  const input = asRecord(call.input);
  // Tool names come from outside, and a plain lookup would also find inherited members such as
  // "toString".
  const describe = Object.hasOwn(descriptions, call.name) ? descriptions[call.name] : undefined;
  // An unknown tool is told by its own name and the first text found in its input.
  if (!describe) return { verb: call.name, target: firstStringValue(call.input) };
  const file = relativeToRoot(asString(input.file_path), root);
  return describe(input, { file, result, root });
}

interface StepContext {
  readonly file: string;
  readonly result: string | null;
  readonly root: FolderRoot;
}
type Describe = (input: ToolInput, context: StepContext) => StepDescription;

const step = (verb: string, target = "", meta?: string): StepDescription => ({
  verb,
  target,
  meta,
});
/**
 * The tense follows the result: "Save" until there is one, "Saved" after that, even if the result
 * is an error.
 */
const save: Describe = (_, { file, result }) => step(result === null ? "Save" : "Saved", file);
/** Tools that are told with a verb and one text of their input. */
const about =
  (verb: string, key: string): Describe =>
  (input) =>
    step(verb, asString(input[key]));

const descriptions: Readonly<Record<string, Describe>> = {
  ViewedImage: (_, { file }) => step("Looked at", file),
  ListedFolder: ({ file_path }, { result, root }) =>
    step("Listed", folderLabel(asString(file_path), root), listingMeta(result)),
  Read: (_, { file, result }) => step("Read", file, lineCountMeta(result)),
  Glob: ({ pattern }, { result }) =>
    step("Searched for", asString(pattern), result === null ? undefined : globResultMeta(result)),
  // The place is added to the pattern only when a path is given: an empty path stays an empty
  // text, so the pattern stands alone.
  Grep: ({ pattern, path }, { result, root }) => {
    const place = asString(path) && ` in ${relativeToRoot(asString(path), root)}`;
    const meta = result === null ? undefined : grepResultMeta(result);
    return step("Searched for", asString(pattern) + place, meta);
  },
  Edit: (_, { file }) => step("Edit", file),
  Write: (_, { file }) => step("Write", file),
  SaveImage: save,
  SaveVideo: save,
  SaveAudio: save,
  Bash: ({ description, command }) => step("Ran", asString(description) || asString(command)),
  // A file path decides first, whatever the command says. Otherwise a missing command counts as
  // "create", and the title goes before the identifier.
  artifact: ({ file_path, command, title, identifier }, { file }) => {
    if (asString(file_path)) return step("Showed", file, "as an artifact");
    const isNew = command === "create" || !asString(command);
    const name = asString(title) || asString(identifier);
    return step(isNew ? "Made" : "Updated", name, "artifact");
  },
  Preview: ({ page }, { result, root }) => {
    // A page that isn't an address is taken as a path and shown relative to the root.
    const target = pageAddress(asString(page)) ?? relativeToRoot(asString(page), root);
    return step(result === null ? "Opening" : "Opened", target, "in the Browser pane");
  },
  BashOutput: about("Checked the output of", "bash_id"),
  KillShell: about("Stopped", "shell_id"),
  TaskStop: (input) => step("Stopped", stoppedTasks(input)),
  ChangeDirectory: ({ path }) => step("Moved to", asString(path) || "another folder"),
  AddConnector: ({ name, url }) => step("Added connector", asString(name) || asString(url)),
  // Entries that aren't text are dropped before joining, so they leave no gaps between the commas.
  ComputerAccess: ({ apps }) => step("Got access to", asList(apps).filter(isText).join(", ")),
  ComputerApps: about("Looked up apps", "query"),
  OpenApp: about("Opened", "app"),
  // A numeric display is turned into text directly, so that display 0 shows as "0".
  Screenshot: ({ display }) =>
    step("Took a screenshot", typeof display === "number" ? String(display) : asString(display)),
  FullControl: ({ action }) => step(`${controlVerb(action === "release")} the mouse and keyboard`),
  ComputerAction: (input) => {
    const texts = computerActions(input).map((action) => computerActionText(action));
    const [only = ""] = texts;
    // A single action is the whole line. A click and a press of Enter without summaries give "2
    // actions:" with "Clicked, Pressed Enter".
    return texts.length === 1 ? step(only) : step(`${texts.length} actions:`, texts.join(", "));
  },
  Browser: describeBrowserStep,
  WebFetch: about("Fetched", "url"),
  WebSearch: ({ query }, { result }) =>
    step("Searched the web for", asString(query), webSearchMeta(result)),
  TodoWrite: ({ todos }) => {
    const all = asList(todos).map(asRecord);
    const done = all.filter(({ status }) => status === "completed").length;
    // Three items with one completed give "1 of 3 done". An empty list gives "0 of 0 done".
    return step("Updated the task list", "", `${done} of ${all.length} done`);
  },
  AskUser: ({ questions }) => step("Asked", countLabel(asList(questions).length, "question")),
  Agent: about("Delegated", "description"),
  SendMessage: ({ to }, { result }) => {
    // Once there is a result, the kind and title parsed from it are preferred. Before that, or if
    // it can't be parsed, the recipient in the input gives the words.
    const sent = result === null ? null : parseSendMessageResult(result);
    return step(`Messaged ${sent?.kind ?? recipientPhrase(asString(to))}`, "", sent?.title);
  },
  ListSessions: about("Looked up sessions", "query"),
  ArtifactState: () => step("Read", "what you picked in the artifact"),
  Time: () => step("Checked", "the time"),
  Usage: () => step("Checked", "plan usage"),
};

/**
 * These two may stand below the table because its functions read them when called. `step`, `save`
 * and `about` have to stand above, as `save` and `about` are used while the table is being built.
 */
const isText = (value: unknown) => typeof value === "string";
const controlVerb = (released: boolean) => (released ? "Handed back" : "Took over");

function listingMeta(result: string | null): string | undefined {
  if (result === null) return undefined;
  // The first line isn't an entry, so it is skipped. A first line, two names and an empty line
  // give "2 items"; a listing that was cut counts just the entries it shows.
  const [, ...entries] = result.split("\n");
  const shown = entries.filter((line) => line !== "" && !line.startsWith(LISTING_CUT));
  return shown.length > 0 ? countLabel(shown.length, "item") : "empty";
}

function lineCountMeta(result: string | null): string | undefined {
  // Counts lines that begin with a number and a tab, after optional spaces. Other lines don't
  // count, so a text without such numbering, like a plain message, gets no note instead of "0
  // lines".
  const lines = result?.match(/^ *\d+\t/gm)?.length ?? 0;
  return lines > 0 ? countLabel(lines, "line") : undefined;
}

/**
 * `all` outweighs any ids. Two or more listed ids are told as a count; with fewer, the single
 * `task_id` goes before the first of the list.
 */
function stoppedTasks({ all, task_id, task_ids }: ToolInput): string {
  if (all === true) return "all background tasks";
  const ids = asList(task_ids);
  return ids.length > 1 ? `${ids.length} background tasks` : asString(task_id) || asString(ids[0]);
}

function webSearchMeta(result: string | null): string | undefined {
  if (result === null) return undefined;
  const { rows, via } = parseSearchResults(result);
  // With a source named, the count is told even when it is 0. Without one, a note appears only if
  // there are no rows and the text itself says that nothing was found.
  if (via) return `${countLabel(rows.length, "result")} · ${via}`;
  return rows.length === 0 && result.startsWith(NO_SEARCH_RESULTS) ? "no results" : undefined;
}
