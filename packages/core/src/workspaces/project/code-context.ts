/*
 * Gathers what a prompt says about a folder: plain facts, and the instruction texts that apply
 * there. The repository check and the loading run side by side, and the check turns its own
 * failure into false.
 */
import type { WorkspaceFacts } from "../../prompts/env-block.ts";
import {
  type InstructionFile,
  type InstructionSources,
  loadInstructions,
} from "../../prompts/instruction-files.ts";
import type { Workspace } from "../workspace.ts";
import { workspaceReader } from "./workspace-reader.ts";

export interface CodeContextOptions
  extends Pick<WorkspaceFacts, "kind" | "scratch" | "additionalDirectories">,
    Omit<InstructionSources, "workspace"> {}

export interface CodeContext {
  readonly workspace: WorkspaceFacts;
  readonly instructions: InstructionFile[];
}

/** What prompts tell about a folder, and the instructions that hold there. */
export async function codeContext(
  workspace: Workspace,
  { kind, scratch, additionalDirectories, ...sources }: CodeContextOptions,
): Promise<CodeContext> {
  const { root, home, os, shell, trusted } = workspace;
  // Spreading `false` adds nothing, so for an untrusted folder no `workspace` source is passed on,
  // while the caller's other sources still count.
  const [git, instructions] = await Promise.all([
    holdsRepository(workspace),
    loadInstructions({
      ...sources,
      ...(trusted && { workspace: { root, home, reader: workspaceReader(workspace) } }),
    }),
  ]);
  return {
    workspace: { kind, scratch, root, additionalDirectories, git, platform: os, shell },
    instructions,
  };
}

/**
 * Whatever makes the call fail counts as no repository, a lost connection too.
 */
const holdsRepository = ({ runner, root, pathSep }: Workspace): Promise<boolean> =>
  runner.call("fs.stat", { path: `${root}${pathSep}.git` }).then(
    () => true,
    () => false,
  );
