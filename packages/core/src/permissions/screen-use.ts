import type { JudgedCall, PermissionContext } from "./permission-decision.ts";

/** Actions of `ComputerAction` that change nothing. */
const LOOKING: ReadonlySet<unknown> = new Set(
  "screenshot zoom scroll wait mouse_move cursor_position".split(" "),
);

/** Why a call takes the whole screen or the controls; undefined when it does neither. */
export function takesScreen(
  { name, input }: JudgedCall,
  { screen }: Pick<PermissionContext, "screen">,
): string | undefined {
  if (name === "FullControl") {
    const takesOver = input.action === "request";
    return takesOver ? "FullControl takes over the mouse and keyboard." : undefined;
  }
  if (screen !== "whole") return undefined;
  if (name === "Screenshot") {
    return "Screenshot captures the whole screen, not one app’s window.";
  }
  return name === "ComputerAction" && onlyLooks(input)
    ? "ComputerAction looks at the whole screen, not one app’s window."
    : undefined;
}

export function onlyLooks({ actions }: JudgedCall["input"]): boolean {
  return (
    Array.isArray(actions) &&
    actions.length > 0 &&
    actions.every((each: { readonly action?: unknown } | null) => LOOKING.has(each?.action))
  );
}
