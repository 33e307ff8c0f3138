/*
 * Runs a list of clicks, keystrokes and other actions on the person's computer and reports on each
 * of them. The list is checked twice: loosely by the tool's input schema, then strictly by the
 * protocol's, whose messages go back to the model. After that the order matters: access is read,
 * control is taken if the mode needs it, and only then is the whole list sent as one batch. The
 * results come back as numbered lines of text, with screenshots placed behind the action that took
 * them.
 */
import { ComputerActionItem, ComputerActionKind } from "@velmora/protocol/computer";
import type { ImagePart, TextPart } from "@velmora/protocol/messages";
import { z } from "zod";
import {
  type AgentTool,
  type ToolDescribeContext,
  type ToolOutput,
  textOutput,
} from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { askComputer, type ComputerCall, type ComputerToolDeps } from "./computer.ts";
import { orError } from "./or-error.ts";
import { storeImage } from "./screenshot-output.ts";
import { takeControl } from "./take-control.ts";

/**
 * An exact count, so that a point with one or three numbers already fails at the input.
 */
const numbers = (count: number) => z.array(z.int()).length(count);

/** Without the limits of `ComputerActionItem`, whose sentences a model understands better. */
const Action = z.object({
  action: ComputerActionKind,
  coordinate: numbers(2).optional().describe("[x, y] in the latest screenshot."),
  start: numbers(2).optional().describe("Where a left_click_drag starts."),
  text: z
    .string()
    .optional()
    .describe(
      'What `type` types, or for `key` the keys: "cmd+s" (macOS), "ctrl+s" (Windows and Linux).',
    ),
  replace: z.boolean().optional().describe("`type` replaces what the field holds."),
  direction: z.enum(["up", "down", "left", "right"]).optional(),
  amount: z.int().optional().describe("Lines to scroll, at most 200, or for `key` how many times."),
  duration: z.number().optional().describe("Seconds of `wait`, at most 10."),
  region: numbers(4).optional().describe("[x0, y0, x1, y1] of the latest screenshot, for `zoom`."),
  summary: z.string().optional().describe("What the action does, in a few words."),
  element: z
    .int()
    .optional()
    .describe(
      "In the background: a control's number in the newest screenshot's list, instead of a coordinate.",
    ),
});

/**
 * The length limits are the same as in the tool's input; what this adds are the rules for each
 * single action.
 */
const Actions = z.array(ComputerActionItem).min(1).max(20);

export const createComputerActionTool = (deps: ComputerToolDeps): AgentTool =>
  defineTool({
    name: "ComputerAction",
    description: describe,
    input: z.object({ actions: z.array(Action).min(1).max(20) }),
    readOnly: false,
    run: ({ actions }, context) =>
      orError(async () => {
        // The whole list is checked before any of it runs, so a mistake in the last action keeps
        // the first from being done, too.
        const checked = Actions.safeParse(actions);
        if (checked.success) return act(deps, context, checked.data);
        // Only the first problem is told, even if there are several.
        const problem = checked.error.issues[0]?.message ?? "invalid";
        return textOutput(`Not a list of actions: ${problem}.`, true);
      }),
  });

async function act(
  deps: ComputerToolDeps,
  context: ComputerCall,
  actions: readonly ComputerActionItem[],
): Promise<ToolOutput> {
  const { sessionId } = context;
  const { mode, apps, control, background } = await askComputer(deps, sessionId, "access.state");
  // Full control needs no apps, so an empty list stops the call only in the other modes.
  if (mode !== "full" && apps.length === 0) {
    return textOutput("You may use no apps yet: ask with ComputerAccess first.", true);
  }
  // Control that is already held isn't asked for again. Background work does without it, but Full
  // control needs it even when `background` is set.
  if (!control && (mode === "full" || !background)) {
    // The person is shown the first summary that isn't empty, wherever it stands in the list, as
    // the reason for the request.
    const reason = actions.find(({ summary }) => summary)?.summary ?? "";
    const refusal = await takeControl(deps, context, reason);
    // Null means that control was given; a refusal ends the call before any action is sent.
    if (refusal !== null) return textOutput(refusal, true);
  }

  const size = await deps.size(sessionId);
  // The size goes along with the actions, whose coordinates are pixels of the latest screenshot.
  const { results } = await askComputer(deps, sessionId, "control.batch", { actions, size });
  const content: (TextPart | ImagePart)[] = [];
  for (const [index, { action, ok, note, screenshot }] of results.entries()) {
    // Results are matched to actions by position, so they have to come in the order of the list.
    // `||` lets an empty summary fall back to the kind of action.
    const what = actions[index]?.summary || action;
    // A note replaces the plain word in both cases: a success without one reads "done", a failure
    // without one "not done — refused".
    const outcome = ok ? note || "done" : `not done — ${note || "refused"}`;
    content.push({ type: "text", text: `${index + 1}. ${what}: ${outcome}` });
    // Awaited inside the loop, so that each image stays right behind its own line of text.
    if (screenshot) content.push(await storeImage(deps, screenshot));
  }
  // The batch ends early at a failure: of five actions with the third refused, three results come
  // back and 5 - 3 = 2 are reported as not run.
  const left = actions.length - results.length;
  if (left > 0) content.push({ type: "text", text: `The other ${left} actions didn't run.` });
  // One failed action marks the whole call as an error, but the content still tells which ones
  // were done, so that the model needn't repeat them.
  return results.every(({ ok }) => ok) ? { content } : { content, isError: true };
}

function describe({ tier }: ToolDescribeContext): string {
  if (tier === "compact") {
    return "Clicks, types, presses keys and scrolls on the screen, in order. Coordinates are pixels of the latest Screenshot.";
  }
  return descriptionLines(
    "Runs a list of actions on the person's computer in order, and stops at the first that is refused or fails. In Full control it takes the mouse and keyboard; in the background it works in the window of the latest Screenshot without them.",
    "- Coordinates are pixels of the latest screenshot: take one before you act, and end a list with a `screenshot` action to check what happened.",
    '- In the background a screenshot lists the window\'s controls as `[n] role "name"`: `element: n` aims at one exactly.',
    "- Put steps that you can foresee into one list. Give each a short `summary` of its effect that names what it agrees to, sends or deletes. The list goes on after a `screenshot` action, and every screenshot comes back.",
    "- `type` types where the keyboard is, after what the field holds; `replace` puts the text in its place. In the background, the field given by `element` or a coordinate is clicked first. `key` presses keys together.",
    "- Mend a slip as a person would: never reload a page or restart an app to undo it.",
    "- The person may click or type meanwhile: then you wait until they stop. If they hold Esc, the computer is theirs for the rest of the turn.",
  );
}
