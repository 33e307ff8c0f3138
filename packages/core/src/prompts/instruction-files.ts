import { posix, win32 } from "node:path";
import { escapeAttr } from "@velmora/protocol/escape-attr";
import { escapeTags } from "@velmora/protocol/tags";
import { cutText } from "../cut-text.ts";
import type { NodeWorkspaceFs } from "../fs/local-files.ts";
import { pathOps } from "../fs/path-ops.ts";

/** A Markdown file of instructions for agents. The header above them tells how the kinds rank. */
export interface InstructionFile {
  readonly path: string;
  readonly kind: InstructionKind;
  readonly content: string;
  /** The file that imported this one. */
  readonly importedFrom?: string;
}

/** The administrator's, the person's own, the folder's, or the folder's Claude Code rules. */
export type InstructionKind = "system" | "personal" | "project" | "rules";

/** Where instruction files are read. What can't be read counts as absent. */
export interface InstructionReader {
  read(path: string): Promise<string | null>;
  /** The files of these names in a folder and in those above it. */
  readAncestors(from: string, names: readonly string[]): Promise<FoundFile[]>;
  /** The paths of the Markdown files below a folder. */
  listMarkdown(folder: string): Promise<string[]>;
}

export type FoundFile = Pick<InstructionFile, "path" | "content">;

/** A file that holds for every folder. With `content`, nothing is read. */
export interface GlobalInstructions {
  readonly path: string;
  readonly kind: "system" | "personal";
  readonly content?: string;
}

export interface InstructionSources {
  readonly globals: readonly GlobalInstructions[];
  readonly host: InstructionReader;
  /** Where `~/` leads in the global files. */
  readonly home: string;
  /** A folder that the person trusts. */
  readonly workspace?: {
    readonly root: string;
    readonly home: string;
    readonly reader: InstructionReader;
  };
  readonly claudeCode: boolean;
  /** Whether the rules let models read a file that another one imports; all of them when absent. */
  readonly mayImport?: (path: string) => Promise<boolean>;
}

const INSTRUCTION_NAMES = [
  "CLAUDE.md",
  ".claude/CLAUDE.md",
  "AGENTS.md",
  "VELMORA.md",
  "CLAUDE.local.md",
] as const;
/** What runners of older versions agree to read. */
const LEGACY_NAMES: readonly string[] = INSTRUCTION_NAMES.filter((name) => name !== "VELMORA.md");
const MAX_IMPORT_DEPTH = 4;
export const MAX_FILE_CHARS = 60_000;
/** Stands for a path where the person's instructions come from their settings. */
export const STORED_PERSONAL = "VELMORA.md (personal, from Settings)";

export const NO_FILES: InstructionReader = {
  read: async () => null,
  readAncestors: async () => [],
  listMarkdown: async () => [],
};

/** Reads single files on this machine, only ones inside the folders. */
export function hostReader(
  files: Pick<NodeWorkspaceFs, "read">,
  folders: readonly string[],
): InstructionReader {
  const isInside = (path: string) => folders.some((folder) => pathOps().below(path, folder));
  return {
    ...NO_FILES,
    read: async (path) => (isInside(path) ? files.read(path).catch(() => null) : null),
  };
}

/** The names of a project's instruction files. */
export function instructionNames(claudeCode: boolean): readonly string[] {
  return claudeCode ? INSTRUCTION_NAMES : ["AGENTS.md", "VELMORA.md"];
}

/** Asks a runner for files by name; one that refuses a newer name is asked for the others. */
export async function readAncestors(
  request: (names: readonly string[]) => Promise<FoundFile[]>,
  names: readonly string[],
): Promise<FoundFile[]> {
  try {
    return await request(names);
  } catch {
    const legacy = names.filter((name) => LEGACY_NAMES.includes(name));
    if (legacy.length === 0 || legacy.length === names.length) return [];
    return request(legacy).catch(() => []);
  }
}

export function instructionGlobals(options: {
  readonly configDir: string;
  /** Null when there is no home folder of the person to read. */
  readonly home: string | null;
  readonly claudeCode: boolean;
  /** The person's instructions in their settings. */
  readonly stored: string;
}): GlobalInstructions[] {
  const { configDir, home, claudeCode, stored } = options;
  const own: string[] = [];
  if (home !== null) {
    const { join } = apiFor(home);
    if (claudeCode) own.push(join(home, ".claude", "CLAUDE.md"));
    own.push(join(home, ".velmora", "VELMORA.md"));
  }
  // On a desktop the config folder lies in the owner's home, and one file would be both kinds.
  const system = ["AGENTS.md", "VELMORA.md"]
    .map((name) => apiFor(configDir).join(configDir, name))
    .filter((path) => !own.includes(path));
  return [
    ...system.map((path) => ({ path, kind: "system" as const })),
    ...own.map((path) => ({ path, kind: "personal" as const })),
    ...(stored.trim()
      ? [{ path: STORED_PERSONAL, kind: "personal" as const, content: stored }]
      : []),
  ];
}

/** All instruction files that hold for a session, each once, followed by the files it imports. */
export async function loadInstructions(sources: InstructionSources): Promise<InstructionFile[]> {
  const { globals, host, home, workspace, claudeCode, mayImport } = sources;
  const collected = new Collection(mayImport);
  for (const { path, kind, content } of globals) {
    if (content === undefined) {
      const text = await host.read(path);
      if (text !== null) await collected.add({ path, content: text }, { reader: host, home, kind });
    } else if (content.trim()) {
      await collected.add({ path, content }, { reader: NO_FILES, home, kind });
    }
  }
  if (!workspace) return collected.files;

  const { root, reader } = workspace;
  for (const file of await reader.readAncestors(root, instructionNames(claudeCode))) {
    await collected.add(file, { ...workspace, kind: "project" });
  }
  if (claudeCode) {
    const paths = await reader.listMarkdown(apiFor(root).join(root, ".claude", "rules"));
    const read = async (path: string) => ({ path, content: await reader.read(path) });
    for (const { path, content } of await Promise.all(paths.toSorted().map(read))) {
      if (content !== null) {
        await collected.add({ path, content }, { ...workspace, kind: "rules" });
      }
    }
  }
  return collected.files;
}

/** The files that a text imports with `@path`, outside of code. */
export function importsOf(content: string, folder: string, home: string): string[] {
  const api = apiFor(folder);
  const prose = content.replace(/```.*?```/gs, "").replace(/`[^`\n]*`/g, "");
  const imports = prose.matchAll(/(?<=^|\s)@((?:~\/|\.{1,2}\/|\/)?[\w./-]+\.\w+)/g);
  return Array.from(imports, ([, target = ""]) => {
    if (target.startsWith("~/")) return api.join(home, target.slice(2));
    return target.startsWith("/") ? api.normalize(target) : api.join(folder, target);
  });
}

export function renderInstructions(files: readonly InstructionFile[]): string {
  return files.map((file) => instructionsElement(file.path, file.kind, file.content)).join("\n\n");
}

export function instructionsElement(source: string, kind: InstructionKind, text: string): string {
  const opening = `<instructions source="${escapeAttr(source)}" kind="${kind}">`;
  return `${opening}\n${escapeTags(text.trim())}\n</instructions>`;
}

interface Source {
  readonly reader: InstructionReader;
  readonly home: string;
  readonly kind: InstructionKind;
}

class Collection {
  readonly files: InstructionFile[] = [];
  readonly #seen = new Set<string>();
  readonly #mayImport: (path: string) => Promise<boolean>;

  constructor(mayImport = async (_path: string) => true) {
    this.#mayImport = mayImport;
  }

  async add(found: FoundFile, source: Source, importedFrom?: string, depth = 0): Promise<void> {
    const api = apiFor(found.path);
    const path = api.normalize(found.path);
    if (this.#seen.has(path)) return;
    this.#seen.add(path);
    const content = capped(found.content);
    this.files.push({ path, kind: source.kind, content, ...(importedFrom && { importedFrom }) });
    if (depth >= MAX_IMPORT_DEPTH) return;
    for (const target of importsOf(content, api.dirname(path), source.home)) {
      if (this.#seen.has(target) || !(await this.#mayImport(target))) continue;
      const text = await source.reader.read(target);
      if (text !== null) await this.add({ path: target, content: text }, source, path, depth + 1);
    }
  }
}

function capped(content: string): string {
  if (content.length <= MAX_FILE_CHARS) return content;
  return `${cutText(content, MAX_FILE_CHARS)}\n[Truncated]`;
}

/** The path rules that a path looks like: it may be one of another computer. */
function apiFor(path: string) {
  const isWindows =
    /^[a-z]:[\\/]/i.test(path) ||
    path.startsWith("\\\\") ||
    (path.includes("\\") && !path.includes("/"));
  return isWindows ? win32 : posix;
}
