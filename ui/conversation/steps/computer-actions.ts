/*
 * Reads the list of actions out of a computer call's input and puts a single action into words,
 * either as done or as something asked for.
 */
import { asList, asRecord, asString, type ToolInput } from "./tool-call-input.ts";

/** What each action is called once it is done, and in a question whether it may be. */
const actionWords: Readonly<Record<string, readonly [done: string, asked: string]>> = {
  left_click: ["Clicked", "Click"],
  right_click: ["Right-clicked", "Right-click"],
  middle_click: ["Middle-clicked", "Middle-click"],
  double_click: ["Double-clicked", "Double-click"],
  triple_click: ["Triple-clicked", "Triple-click"],
  mouse_move: ["Moved the pointer", "Move the pointer"],
  left_click_drag: ["Dragged", "Drag"],
  scroll: ["Scrolled", "Scroll"],
  type: ["Typed", "Type"],
  key: ["Pressed", "Press"],
  wait: ["Waited", "Wait"],
  screenshot: ["Took a screenshot", "Take a screenshot"],
  zoom: ["Zoomed in", "Zoom in"],
  cursor_position: ["Checked the pointer", "Check the pointer"],
};

export const computerActions = (input: unknown): ToolInput[] =>
  asList(asRecord(input).actions).map(asRecord);

export function computerActionText(action: ToolInput, imperative = false): string {
  const summary = asString(action.summary);
  // The action's own summary wins in both forms, so `imperative` has no effect on it.
  if (summary) return summary;
  const name = asString(action.action);
  // The own-property check keeps a name such as "constructor" from finding something inherited. An
  // unknown name is shown as it is.
  const words = Object.hasOwn(actionWords, name) ? actionWords[name] : undefined;
  const word = words?.[imperative ? 1 : 0] ?? name;
  // A key press with the text "Enter" gives "Pressed Enter", or "Press Enter" when imperative.
  return name === "key" ? `${word} ${asString(action.text)}` : word;
}
