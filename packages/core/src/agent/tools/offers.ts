import type { ClientKind } from "@velmora/protocol/accounts";
import type { Mode } from "@velmora/protocol/settings";
import type { BuiltinTool } from "../../tools/builtin-tools.ts";

/**
 * `plain` is a temporary chat, `main` any other session that people open: chats, Cowork tasks and
 * Code sessions. A `child` belongs to one of them: a sub-agent, or a side chat.
 */
export type SessionKind = "plain" | "main" | "child";

/** What decides which tools a session's model is offered. */
export interface SessionFacts {
  readonly kind: SessionKind;
  readonly mode: Mode;
  /** A temporary chat or task: nothing of it stays. */
  readonly temporary: boolean;
  /** Several people share it. */
  readonly shared: boolean;
  readonly hasFolder: boolean;
  /** The folder may be changed for another on the same machine. */
  readonly canMove: boolean;
  /** Where the person last wrote from. */
  readonly app: ClientKind | undefined;
  /** What is switched on, or can be reached for this session now. */
  readonly webSearch: boolean;
  readonly webFetch: boolean;
  readonly skills: boolean;
  readonly usage: boolean;
  readonly decisions: boolean;
  readonly computer: boolean;
  readonly browser: boolean;
  readonly images: boolean;
  readonly videos: boolean;
  readonly sounds: boolean;
}

type Condition = (facts: SessionFacts) => boolean;

const always: Condition = () => true;
const alone: Condition = ({ shared }) => !shared;
const hasSkills: Condition = ({ skills }) => skills;
const searches: Condition = ({ webSearch }) => webSearch;
const fetches: Condition = ({ webFetch }) => webFetch;
const decides: Condition = ({ decisions, shared }) => decisions && !shared;
const tellsUsage: Condition = ({ usage, shared }) => usage && !shared;
const controls: Condition = ({ computer, shared }) => computer && !shared;
const browses: Condition = ({ browser, shared }) => browser && !shared;
const makesImages: Condition = ({ images }) => images;
const makesVideos: Condition = ({ videos }) => videos;
const makesSounds: Condition = ({ sounds }) => sounds;

/** A terminal has no room beside the conversation. */
const hasPane: Condition = ({ app }) => app !== "cli";
/** A Code session's artifacts are files of its folder. */
const keepsArtifacts: Condition = (facts) =>
  hasPane(facts) && (facts.mode === "code" ? facts.hasFolder : !facts.temporary);
const showsVisuals: Condition = (facts) => hasPane(facts) && facts.mode !== "code";
const previews: Condition = ({ mode, hasFolder, shared, app }) =>
  mode === "code" && hasFolder && !shared && app === "desktop";

/** For each tool the kinds of session that have it, and when. */
const OFFERS: Readonly<Record<BuiltinTool, Partial<Record<SessionKind, Condition>>>> = {
  // Where a session has a folder, or can get one.
  Read: { plain: always, main: always, child: always },
  Write: { main: always, child: always },
  Edit: { main: always, child: always },
  Glob: { main: always, child: always },
  Grep: { main: always, child: always },
  Bash: { plain: always, main: always, child: always },
  BashOutput: { main: always, child: always },
  KillShell: { main: always, child: always },
  ChangeDirectory: { main: ({ canMove, shared }) => canMove && !shared },

  TodoWrite: { main: always, child: always },
  AskUser: { main: always },
  Agent: { main: always },
  TaskStop: { main: always },
  SendMessage: { main: alone, child: always },
  ListSessions: { main: alone },
  ExitPlanMode: { main: ({ mode }) => mode === "code" },

  Time: { plain: always, main: always, child: always },
  Usage: { plain: tellsUsage, main: tellsUsage },
  Skill: { plain: hasSkills, main: hasSkills, child: hasSkills },
  WebSearch: { plain: searches, main: searches, child: searches },
  WebFetch: { plain: fetches, main: fetches, child: fetches },
  Decide: { plain: decides, main: decides, child: decides },
  AddConnector: { plain: alone, main: alone },

  ComputerAccess: { main: controls },
  ComputerApps: { main: controls },
  OpenApp: { main: controls },
  Screenshot: { main: controls },
  FullControl: { main: controls },
  ComputerAction: { main: controls },
  Browser: { main: browses },

  MemorySearch: { plain: alone, main: alone },
  MemoryView: { plain: alone, main: alone },
  MemoryUpdate: { plain: alone, main: alone },
  ChatSearch: { plain: alone, main: alone },
  ChatRead: { plain: alone, main: alone },

  artifact: { plain: hasPane, main: keepsArtifacts },
  ArtifactState: { plain: hasPane, main: keepsArtifacts },
  Preview: { main: previews },
  inline_visual: { plain: showsVisuals, main: showsVisuals },
  GenerateImage: { plain: makesImages, main: makesImages },
  GenerateVideo: { plain: makesVideos, main: makesVideos },
  GenerateAudio: { plain: makesSounds, main: makesSounds },
  SaveImage: { main: ({ images, hasFolder }) => images && hasFolder },
  SaveVideo: { main: ({ videos, hasFolder }) => videos && hasFolder },
  SaveAudio: { main: ({ sounds, hasFolder }) => sounds && hasFolder },
};

export const isOffered = (name: BuiltinTool, facts: SessionFacts): boolean =>
  OFFERS[name][facts.kind]?.(facts) ?? false;
