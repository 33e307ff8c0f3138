/*
 * Turns a run of tool calls into one sentence. Calls are grouped by tool name, each group's inputs
 * go to the phrase function that the table at the end holds for that name, and the phrases are
 * joined in order of first use. Small factories build most table entries: a fixed phrase, a count
 * of calls, or a count of distinct files. Read a.ts, Bash, Read b.ts thus becomes "Read 2 files,
 * ran a command".
 */
import type { ToolCallPart } from "@velmora/protocol/messages";
import { computerActions } from "./computer-actions.ts";
import { countPhrase } from "./count-words.ts";
import { readingBrowserActions } from "./describe-browser-step.ts";
import { type FolderRoot, folderLabel, relativeToRoot } from "./file-paths.ts";
import { recipientPhrase } from "./session-words.ts";
import { asRecord, asString, type ToolInput } from "./tool-call-input.ts";

/** One sentence about a run of calls: "Read 3 files, ran 2 commands". */
export function summarizeToolCalls(calls: readonly ToolCallPart[], root: FolderRoot): string {
  // Glob and Grep share a phrase, so one of each reads "searched the code 2 times" instead of two
  // phrases.
  const groups = Map.groupBy(calls, ({ name }) => (name === "Glob" ? "Grep" : name));
  const phrases = [...groups].map(([name, group]) => {
    // Tool names are arbitrary strings: a plain lookup of "constructor" would find what the table
    // inherits from `Object.prototype` and call it as a phrase.
    const phrase = Object.hasOwn(phraseOf, name) ? phraseOf[name] : undefined;
    const inputs = group.map(({ input }) => asRecord(input));
    return phrase ? phrase(inputs, root) : `used ${name}`;
  });
  return capitalized(phrases.join(", "));
}

/**
 * Empty text stays empty, which callers rely on to detect that there is nothing to say.
 */
export const capitalized = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

type Phrase = (inputs: readonly ToolInput[], root: FolderRoot) => string;

const always =
  (phrase: string): Phrase =>
  () =>
    phrase;
const calls =
  (one: string, several: string): Phrase =>
  (inputs) =>
    countPhrase(inputs.length, one, several);
/** Calls that are about files count each of them once, however often it was touched. */
const files =
  (verb: string, noun: string): Phrase =>
  (inputs, root) => {
    const nameOf = ({ file_path }: ToolInput) =>
      relativeToRoot(asString(file_path), root).split("/").at(-1) ?? "";
    return distinct(inputs.map(nameOf), verb, noun);
  };

/**
 * A single name is spelled out, several are counted: a.ts twice gives "read a.ts", a.ts and b.ts
 * give "read 2 files".
 */
function distinct(all: readonly string[], verb: string, noun: string): string {
  const names = new Set(all);
  const [first = ""] = names;
  return names.size === 1 ? `${verb} ${first}` : `${verb} ${names.size} ${noun}`;
}

const phraseOf: Readonly<Record<string, Phrase>> = {
  Bash: calls("ran a command", "ran # commands"),
  ViewedImage: files("looked at", "images"),
  ListedFolder: (inputs, root) =>
    distinct(
      inputs.map(({ file_path }) => folderLabel(asString(file_path), root)),
      "listed",
      "folders",
    ),
  Read: files("read", "files"),
  Write: files("created", "files"),
  Edit: files("edited", "files"),
  SaveImage: files("saved", "images"),
  SaveVideo: files("saved", "videos"),
  SaveAudio: files("saved", "sounds"),
  Grep: calls("searched the code", "searched the code # times"),
  WebSearch: calls("searched the web", "searched the web # times"),
  WebFetch: calls("fetched a page", "fetched # pages"),
  BashOutput: always("checked command output"),
  KillShell: calls("stopped a command", "stopped # commands"),
  TaskStop: calls("stopped a background task", "stopped # background tasks"),
  ChangeDirectory: always("changed folder"),
  AddConnector: calls("added a connector", "added # connectors"),
  ComputerAccess: always("asked to use apps"),
  ComputerApps: always("looked up apps"),
  // The first app's name appears only in the wording for one call; with more, the count replaces
  // it.
  OpenApp: (inputs) =>
    countPhrase(inputs.length, `opened ${asString(inputs[0]?.app)}`, "opened # apps"),
  Screenshot: calls("took a screenshot", "took # screenshots"),
  // One request anywhere in the group decides the wording, even if control was handed back later.
  FullControl: (inputs) =>
    inputs.some(({ action }) => action === "request")
      ? "took over the mouse and keyboard"
      : "handed back the mouse and keyboard",
  // One call can carry several actions, so these are counted instead: calls with 3 and 2 actions
  // make 5 times.
  ComputerAction: (inputs) =>
    countPhrase(
      inputs.flatMap(computerActions).length,
      "used the computer once",
      "used the computer # times",
    ),
  // It counts as reading only if each action in the group is a reading one; a single other action
  // makes all of them browser uses.
  Browser: (inputs) =>
    inputs.every(({ action }) => readingBrowserActions.has(asString(action)))
      ? countPhrase(inputs.length, "read a page", "read # pages")
      : countPhrase(inputs.length, "used the browser once", "used the browser # times"),
  SendMessage: (inputs) =>
    countPhrase(
      inputs.length,
      `messaged ${recipientPhrase(asString(inputs[0]?.to))}`,
      "sent # messages",
    ),
  ListSessions: always("looked up sessions"),
  ArtifactState: always("read what you picked in an artifact"),
  Time: always("checked the time"),
  Usage: always("checked usage"),
  TodoWrite: always("updated the task list"),
  artifact: calls("made an artifact", "made # artifacts"),
  Preview: calls("opened a page", "opened # pages"),
};
