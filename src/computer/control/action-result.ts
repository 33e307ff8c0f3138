import type { ComputerActionItem, ComputerActionKind } from "@velmora/protocol/computer";
import type { HelperShot, Point } from "../helper/helper-types.ts";
import type { ScreenFrame } from "../session-state.ts";

/** What came of one action. */
export interface ActionResult {
  readonly action: ComputerActionKind;
  readonly ok: boolean;
  /** For the agent. */
  readonly note?: string;
  readonly screenshot?: Pick<HelperShot, "data" | "mime" | "width" | "height">;
}

/** An action that isn't done, with the reason for the agent. */
export class ActionRefused extends Error {
  override readonly name = "ActionRefused";
}

/** What an action that was done says, if anything. */
export type Done = Pick<ActionResult, "note" | "screenshot">;

/** Runs the actions in order, and stops after the first that isn't done. */
export async function runActions(
  actions: readonly ComputerActionItem[],
  act: (action: ComputerActionItem) => Promise<Done>,
  describe: (error: unknown) => string,
): Promise<ActionResult[]> {
  const results: ActionResult[] = [];
  for (const item of actions) {
    const { action } = item;
    try {
      results.push({ action, ok: true, ...(await act(item)) });
    } catch (error) {
      const note = error instanceof ActionRefused ? error.message : describe(error);
      results.push({ action, ok: false, note });
      break;
    }
  }
  return results;
}

export const pictureOf = ({ data, mime, width, height }: HelperShot) => ({
  data,
  mime,
  width,
  height,
});

/** Where a pixel of the latest screenshot is on the screen. */
export function screenPoint(
  { rect, width, height }: ScreenFrame,
  coordinate: readonly [number, number] | undefined,
): Point {
  if (!coordinate) throw new ActionRefused("It needs a coordinate.");
  const [x, y] = coordinate;
  return { x: rect.x + (x * rect.width) / width, y: rect.y + (y * rect.height) / height };
}

/** In lines; positive is right and down. */
export function scrollOf({ direction = "down", amount = 3 }: ComputerActionItem) {
  const dx = direction === "right" ? amount : direction === "left" ? -amount : 0;
  const dy = direction === "down" ? amount : direction === "up" ? -amount : 0;
  return { dx, dy };
}

type Click = "left_click" | "right_click" | "middle_click" | "double_click" | "triple_click";

export function clickOf(action: Click) {
  const button = action === "right_click" ? "right" : action === "middle_click" ? "middle" : "left";
  const count = action === "double_click" ? 2 : action === "triple_click" ? 3 : 1;
  return { button, count, modifiers: [] } as const;
}

export const tierForClick = (action: Click) =>
  action === "right_click" || action === "middle_click" ? "full" : "click";
