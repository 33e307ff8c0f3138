/** The root path of a conversation's folder, or null where it has none. */
export type FolderRoot = string | null;

/** A path as it is shown: below the conversation's folder without that folder's own path. */
export function relativeToRoot(path: string, root: FolderRoot): string {
  const isBelow = root && path.startsWith(root) && /[/\\]/.test(path[root.length] ?? "");
  return isBelow ? path.slice(root.length + 1) : path;
}

/** "ts" for `src/app.ts`; files without an ending, such as `Makefile`, give their whole name. */
export function pathExtension(path: string): string {
  const name = (path.split(/[/\\]/).at(-1) ?? "").toLowerCase();
  const dot = name.lastIndexOf(".");
  return dot > 0 ? name.slice(dot + 1) : name;
}

const withoutLastSlash = (path: string) => path.replace(/[/\\]+$/, "");

export function isRootFolder(path: string, root: FolderRoot): boolean {
  const folder = withoutLastSlash(path);
  return folder === "" || folder === "." || (root !== null && folder === withoutLastSlash(root));
}

export function folderLabel(path: string, root: FolderRoot): string {
  const label = withoutLastSlash(relativeToRoot(path, root));
  return label === "~" || isRootFolder(label, root) ? "the folder" : label;
}
