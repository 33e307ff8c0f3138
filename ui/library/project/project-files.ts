import {
  type FileRef,
  PROJECT_FILE_BUDGET_TOKENS,
  projectFilesInPrompt,
} from "@velmora/protocol/workspaces";

export interface ProjectBudget {
  readonly total: number;
  readonly budget: number;
  /** The ids of files that could be read, but have no room in a prompt. */
  readonly overBudget: ReadonlySet<string>;
}

export function projectBudget(files: readonly FileRef[]): ProjectBudget {
  const taken = new Set(projectFilesInPrompt(files));
  const leftOut = files.filter((file) => file.tokens !== null && !taken.has(file));
  return {
    total: files.reduce((sum, { tokens }) => sum + (tokens ?? 0), 0),
    budget: PROJECT_FILE_BUDGET_TOKENS,
    overBudget: new Set(leftOut.map(({ id }) => id)),
  };
}

/** "PDF", from the name or else from what the file is. */
export function fileKindLabel({ name, mime }: Pick<FileRef, "name" | "mime">): string {
  const extension = /\.([a-z0-9]{1,5})$/i.exec(name)?.[1];
  return (extension ?? (mime.split("/")[1] || "file")).toUpperCase();
}
