/*
 * Words what a run of steps is doing at this moment. It picks one step, the latest running call or
 * else the last step, and labels it by its kind. For a tool the label comes from a table, as a
 * fixed text or as a function of the call's input. Some of those functions change their words
 * while the call waits for approval.
 */
import type { StepItem, ToolStep } from "../transcript-types.ts";
import { type FolderRoot, isRootFolder, relativeToRoot } from "./file-paths.ts";
import { NOTICE_SOURCE_PHRASES, recipientPhrase } from "./session-words.ts";
import { asRecord, asString, type ToolInput } from "./tool-call-input.ts";

/** What is being done right now. `pendingCallId` names the call that waits for the person's approval. */
export function currentStepLabel(
  steps: readonly StepItem[],
  root: FolderRoot,
  pendingCallId: string | null,
): string {
  // A running call goes before newer steps: if a command still runs and a thought follows it, the
  // label stays with the command. Of several running calls the latest is taken.
  const running = steps.findLast((step) => step.kind === "tool" && step.running);
  const step = running ?? steps.at(-1);
  switch (step?.kind) {
    // No steps at all, so there is no kind to go by.
    case undefined:
      return "Working";
    case "thinking":
      return "Thinking";
    case "notice":
      return step.notice.kind === "message"
        ? `Reading a message from ${NOTICE_SOURCE_PHRASES[step.notice.from.relation]}`
        : "A background agent finished";
    case "tool":
      return toolLabel(step, root, pendingCallId);
  }
}

interface LabelContext {
  /** The file that the call is about, as it is shown. */
  readonly file: string;
  readonly root: FolderRoot;
  /**
   * True while this very call is the one that waits for the person's approval.
   */
  readonly waits: boolean;
}
type Label = string | ((input: ToolInput, context: LabelContext) => string);

const usesComputer = "Using your computer";
const asksForComputer = "Asking to use your computer";
const saves: Label = (_, { file }) => `Saving ${file}`;
const searches: Label = ({ pattern }) => `Searching for ${asString(pattern)}`;

const labels: Readonly<Record<string, Label>> = {
  Bash: ({ description }) => asString(description) || "Running a command",
  // A read whose path is the root itself is worded as a look through the folder.
  Read: ({ file_path }, { file, root }) =>
    isRootFolder(asString(file_path), root) ? "Looking through the folder" : `Reading ${file}`,
  Write: (_, { file }) => `Creating ${file}`,
  Edit: (_, { file }) => `Editing ${file}`,
  SaveImage: saves,
  SaveVideo: saves,
  SaveAudio: saves,
  Glob: searches,
  Grep: searches,
  WebFetch: ({ url }) => `Fetching ${asString(url)}`,
  WebSearch: "Searching the web",
  TodoWrite: "Updating the task list",
  Skill: "Loading a skill",
  AskUser: "Asking a question",
  BashOutput: "Checking a command",
  KillShell: "Stopping a command",
  TaskStop: "Stopping a background task",
  ChangeDirectory: "Changing folder",
  AddConnector: ({ name }) => `Adding ${asString(name) || "a connector"}`,
  // Until access is granted nothing is being used yet, so the label tells of the question instead.
  ComputerAccess: (_, { waits }) => (waits ? asksForComputer : usesComputer),
  ComputerApps: "Looking up apps",
  OpenApp: ({ app }, { waits }) => (waits ? asksForComputer : `Opening ${asString(app)}`),
  Screenshot: "Taking a screenshot",
  FullControl: ({ action }, { waits }) => {
    // Comes before the check for approval, so giving control back reads the same whether or not
    // the call waits.
    if (action === "release") return "Handing back the mouse and keyboard";
    return waits ? "Asking for the mouse and keyboard" : usesComputer;
  },
  ComputerAction: usesComputer,
  SendMessage: ({ to }) => `Messaging ${recipientPhrase(asString(to))}`,
  ListSessions: "Looking up sessions",
  ArtifactState: "Reading what you picked",
  Time: "Checking the time",
  Usage: "Checking usage",
};

function toolLabel({ call }: ToolStep, root: FolderRoot, pendingCallId: string | null): string {
  // The own-property check keeps inherited names out of the table. A tool without an entry is
  // named as it is, but the long names with the connector prefix share one text.
  if (!Object.hasOwn(labels, call.name))
    return call.name.startsWith("mcp__") ? "Using a connector" : `Using ${call.name}`;
  const label = labels[call.name] ?? "";
  if (typeof label === "string") return label;
  const input = asRecord(call.input);
  // Worked out for each label that is a function, though some have no use for it.
  const file = relativeToRoot(asString(input.file_path), root);
  return label(input, { file, root, waits: call.id === pendingCallId });
}
