import type { Mode } from "@velmora/protocol/settings";
import { escapeTags } from "@velmora/protocol/tags";
import type { ModelFacts } from "./model-facts.ts";

/** Cowork is a chat that works in a folder: models are told of one mode. */
const MODES: Readonly<Record<Mode, string>> = { chat: "Chat", work: "Chat", code: "Code" };

export interface WorkspaceFacts {
  /** What kind of folder it is, in words. */
  readonly kind: string;
  /** The folder was made for this session. */
  readonly scratch: boolean;
  readonly root: string;
  readonly additionalDirectories: readonly string[];
  /** The root holds a git repository. */
  readonly git: boolean;
  readonly platform: string;
  readonly shell: string;
}

export interface SubagentFacts {
  readonly name: string;
  readonly sessionId: string;
  readonly parentTitle: string;
}

export interface EnvFacts {
  readonly mode: Mode;
  readonly model: ModelFacts;
  /** The long form of `localDate`. */
  readonly date: string;
  readonly timeZone: string;
  readonly workspace?: WorkspaceFacts;
  readonly subagent?: SubagentFacts;
}

/** The facts about a session that a model can't know by itself. */
export function envBlock({ mode, model, date, timeZone, workspace, subagent }: EnvFacts): string {
  const developer = model.developer ? `developed by ${model.developer}` : "developer unknown";
  const lines = [
    "App: Velmora, a self-hosted workspace",
    `Mode: ${MODES[mode]}`,
    `Model: ${model.name} (${model.ref}), ${developer}`,
    `Served through: ${model.servedBy}`,
    "Knowledge cutoff: not recorded for this model",
    `Date at session start: ${date} (time zone ${timeZone})`,
    "Model changes: the person can switch the model during the conversation",
  ];
  if (subagent) {
    const { name, sessionId, parentTitle } = subagent;
    lines.push(
      `Role: sub-agent "${name}" (session ${sessionId}), started by the session "${parentTitle}"`,
    );
  }
  if (workspace) lines.push(...folderLines(workspace, mode));
  // Names, titles and paths come from outside.
  return `<env>\n${escapeTags(lines.join("\n"))}\n</env>`;
}

function folderLines(workspace: WorkspaceFacts, mode: Mode): string[] {
  const { kind, scratch, root, additionalDirectories, git, platform, shell } = workspace;
  const lines = [`Workspace: ${kind}`, `Working directory: ${root}`];
  if (scratch) {
    lines.push(
      "Folder: none chosen; the working directory is a new, empty scratch folder that Velmora made for this session, not one of the person's projects",
    );
  }
  if (additionalDirectories.length > 0) {
    lines.push(`Additional directories: ${additionalDirectories.join(", ")}`);
  }
  if (mode === "code") lines.push(`Git repository: ${git ? "yes" : "no"}`);
  return [...lines, `Platform: ${platform}`, `Shell: ${shell}`];
}
