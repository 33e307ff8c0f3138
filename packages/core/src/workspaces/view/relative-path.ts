import type { Workspace } from "../workspace.ts";

/** A path below the folder's root, with "/" on every platform. Others stay whole. */
export function relativePath(
  { root, pathSep }: Pick<Workspace, "root" | "pathSep">,
  path: string,
): string {
  const slashed = (text: string) => (pathSep === "\\" ? text.replaceAll("\\", "/") : text);
  const whole = slashed(path);
  const folder = slashed(root);
  if (whole === folder) return "";
  const start = folder.endsWith("/") ? folder : `${folder}/`;
  return whole.startsWith(start) ? whole.slice(start.length) : whole;
}
