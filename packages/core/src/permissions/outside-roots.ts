import { pathOps } from "../fs/path-ops.ts";
import type { JudgedCall, PermissionContext } from "./permission-decision.ts";
import { pathInput } from "./permission-rule.ts";

/** The absolute path that a call names outside of every root; undefined when there is none. */
export function outsideRoots(
  call: JudgedCall,
  { cwd, roots, flavor }: Pick<PermissionContext, "cwd" | "roots" | "flavor">,
): string | undefined {
  const path = pathInput(call);
  if (typeof path !== "string") return undefined;
  const ops = pathOps(flavor);
  const absolute = ops.absolute(path, cwd);
  return roots.some((root) => ops.within(absolute, root)) ? undefined : absolute;
}
