/*
 * Adds the instruction files of a subfolder to the result of the first file call that touches it.
 * The call's path is resolved to a folder in the session's current workspace, the files from there
 * up to just below the root are looked up, and those already quoted in earlier tool results are
 * left out. What was found is cached per session and folder, while what was told is read from the
 * history each time. Subagents lose their cache when their run ends, other sessions when they are
 * discarded.
 */
import { escapeAttr } from "@velmora/protocol/escape-attr";
import type { Message } from "@velmora/protocol/messages";
import { RUNNER_ANCESTOR_NAMES } from "@velmora/protocol/runner";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { escapeTags } from "@velmora/protocol/tags";
import { cutText } from "../../cut-text.ts";
import { flavorOfSep, pathOps } from "../../fs/path-ops.ts";
import { isPlainObject } from "../../json-path.ts";
import {
  type FoundFile,
  instructionNames,
  readAncestors,
} from "../../prompts/instruction-files.ts";
import { renderNote, type TemplateOverrides } from "../../prompts/template.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import { modelText } from "../../tools/model-text.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { isSubagent } from "../chat/session-kinds.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { ToolServices } from "../tool-services.ts";
import type { ToolCall } from "../turn/turn-options.ts";

/**
 * Only these tools name one file in file_path, from which the folder is derived.
 */
const FILE_TOOLS: ReadonlySet<string> = new Set(["Read", "Edit", "Write"]);

/** Folders of other people's files, or of generated ones, whose instructions aren't for this work. */
const NOT_INSTRUCTIONS: ReadonlySet<string> = new Set([
  ...["node_modules", "vendor", ".venv", "venv", "target", "dist", "build", ".git"],
]);

/**
 * Applies to each file by itself, not to the whole note.
 */
const MAX_CHARS = 20_000;

export interface NestedInstructionsDeps extends Pick<ToolServices, "workspace"> {
  readonly repo: Pick<SessionRepo, "getRow" | "history">;
  readonly settings: () => Pick<SettingsSchema, "compat">;
  readonly promptOverrides: () => TemplateOverrides;
}

interface KnownFolders {
  /** Its folders are forgotten when its turn ends. */
  readonly isSubagent: boolean;
  /** What was found for each folder; a folder is looked up once. */
  readonly files: Map<string, readonly FoundFile[]>;
}

/** Finds the instruction files of subfolders when the model first works there. */
export class NestedInstructions implements SessionMemory {
  readonly #deps: NestedInstructionsDeps;
  readonly #known = new Map<string, KnownFolders>();

  constructor(deps: NestedInstructionsDeps) {
    this.#deps = deps;
  }

  /** Answers those for the call's file that the model hasn't been told, or null. */
  async noteFor(session: SessionRow, { name, input }: ToolCall): Promise<string | null> {
    // The input comes from the model and may have any shape, so the path is checked before use.
    const path = isPlainObject(input) ? input.file_path : undefined;
    if (!FILE_TOOLS.has(name) || typeof path !== "string" || isTemporary(session)) return null;
    // The session may have moved to another folder since its turn began.
    const now = await this.#deps.repo.getRow(session.id);
    const workspace = now ? await this.#deps.workspace(now).catch(() => null) : null;
    // Nothing is read from a folder that can't be opened or whose trusted flag isn't set.
    if (!workspace?.trusted) return null;
    const folder = folderOf(modelText(path), workspace);
    if (folder === undefined) return null;

    const files = await this.#filesFor(session, folder, workspace);
    if (files.length === 0) return null;
    // The history decides what is still new, not the cache. If a note is no longer in it, the file
    // is told again.
    const told = resultTexts(await this.#deps.repo.history(session.id));
    const isNew = ({ path }: FoundFile) => {
      // Has to match the opening tag in the rendered note to the letter, including the escaping of
      // the path. If the two drift apart, the same file is repeated with each call in its folder.
      const marker = `<instructions source="${escapeAttr(path)}" kind="nested">`;
      return !told.some((text) => text.includes(marker));
    };
    const notes = files.filter(isNew).map((file) => this.#render(file, workspace));
    return notes.length > 0 ? notes.join("\n\n") : null;
  }

  runEnded(sessionId: string): void {
    // For a session that isn't a subagent's this does nothing, so its folders stay known across
    // turns.
    if (this.#known.get(sessionId)?.isSubagent) this.#known.delete(sessionId);
  }

  letGo(sessionId: string): void {
    this.runEnded(sessionId);
  }

  discard(sessionId: string): void {
    // Unlike the end of a run, this forgets the folders of either kind of session.
    this.#known.delete(sessionId);
  }

  async #filesFor(
    session: SessionRow,
    folder: string,
    workspace: Workspace,
  ): Promise<readonly FoundFile[]> {
    const known = this.#known.get(session.id) ?? {
      isSubagent: isSubagent(session),
      files: new Map<string, readonly FoundFile[]>(),
    };
    // Stored before anything is awaited, so that calls running side by side in a session fill the
    // same map.
    this.#known.set(session.id, known);
    const asked = known.files.get(folder);
    // An empty list counts as an answer too: a folder without instructions isn't looked up again,
    // and a file created there later isn't noticed while the entry lives.
    if (asked) return asked;

    const { claudeCode } = this.#deps.settings().compat;
    // Names with a slash point into a subfolder and aren't looked for beside the ancestors.
    const names = instructionNames(claudeCode).filter((name) => !name.includes("/"));
    const read = async (wanted: readonly string[]) => {
      // The runner is asked only for names on its own list, whatever the caller wants.
      const allowed = RUNNER_ANCESTOR_NAMES.filter((name) => wanted.includes(name));
      const params = { from: folder, names: allowed };
      return (await workspace.runner.call("fs.readAncestors", params)).files;
    };
    // Relative paths use slashes on either platform. With the root /w, /w/src/x.md becomes
    // src/x.md and stays, while /w/x.md becomes x.md, has no slash and is dropped.
    const { relative } = pathOps(flavorOfSep(workspace.pathSep));
    // The root's own files, and those above it, stand in the system prompt.
    const files = (await readAncestors(read, names)).filter(({ path }) =>
      relative(path, workspace.root)?.includes("/"),
    );
    // Reached only when the read succeeded, so after a throw the next call tries again.
    known.files.set(folder, files);
    return files;
  }

  #render({ path, content }: FoundFile, { root, pathSep }: Workspace): string {
    // The part up to the last slash is the folder that the note names: src/api/x.md gives src/api.
    const relative = pathOps(flavorOfSep(pathSep)).relative(path, root) ?? path;
    const vars = {
      dir: relative.slice(0, relative.lastIndexOf("/")),
      path: escapeAttr(path),
      content: escapeTags(cutText(content, MAX_CHARS).trim()),
    };
    return renderNote("notes/instructions-nested", vars, this.#deps.promptOverrides());
  }
}

/** The folder of a file somewhere below the root; undefined where no instructions are looked for. */
function folderOf(path: string, { root, pathSep }: Workspace): string | undefined {
  const { absolute, relative } = pathOps(flavorOfSep(pathSep));
  // With the root /w, src/api/a.ts gives the folders src and api, and so /w/src/api. A file
  // directly in the root leaves no folders, and src/dist/a.js is refused because of dist.
  const folders = relative(absolute(path, root), root)?.split("/").slice(0, -1) ?? [];
  if (folders.length === 0 || folders.some((name) => NOT_INSTRUCTIONS.has(name))) return undefined;
  return absolute(folders.join(pathSep), root);
}

/**
 * Notes are appended to tool results, so these are the texts in which an earlier one can be found.
 */
const resultTexts = (history: readonly Message[]): string[] =>
  history
    .flatMap(({ parts }) => parts)
    .flatMap((part) => (part.type === "tool_result" ? part.content : []))
    .flatMap((part) => (part.type === "text" ? [part.text] : []));
