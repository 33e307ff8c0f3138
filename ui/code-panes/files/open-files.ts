/** The tabs of the Files pane. */
export interface OpenFilesState {
  readonly paths: readonly string[];
  readonly active: string | null;
  /** Where to look in the active file. */
  readonly line?: number | undefined;
}

export const noOpenFiles: OpenFilesState = { paths: [], active: null };

export function withOpenFile({ paths }: OpenFilesState, path: string, line?: number) {
  return { paths: paths.includes(path) ? paths : [...paths, path], active: path, line };
}

export function withoutOpenFile(files: OpenFilesState, path: string): OpenFilesState {
  const place = files.paths.indexOf(path);
  const paths = files.paths.filter((each) => each !== path);
  if (files.active !== path) return { ...files, paths };
  return { paths, active: paths[Math.max(0, place - 1)] ?? null };
}

/** Reads the filter of the tree: after a "?", it is looked for in the files themselves. */
export function parseFilesFilter(text: string): { kind: "tree" | "names" | "text"; query: string } {
  const isText = text.startsWith("?");
  const query = (isText ? text.slice(1) : text).trim();
  if (!query) return { kind: "tree", query };
  return { kind: isText ? "text" : "names", query };
}
