/*
 * Derives what the live view shows from a session's messages. One pass over the current turn pairs
 * tool calls with their results: results give the picture and the title, and calls left without a
 * result give the current action. Nothing is kept between calls, so the whole turn is worked out
 * anew at each one.
 */
import type { Message, ToolCallPart } from "@velmora/protocol/messages";
import { screenshotApp, tabTitle } from "@velmora/protocol/tool-texts";
import { messagesSinceLastUser } from "../../conversation/messages-since-last-user.ts";
import type { SessionState } from "../../conversation/session-state.ts";
import { computerActions } from "../../conversation/steps/computer-actions.ts";
import { asRecord, asString } from "../../conversation/steps/tool-call-input.ts";

/** What the agent saw last of the person's computer or browser. */
export interface LiveFrame {
  /** The stored picture. */
  readonly blob: string;
  /** The window or page that it shows. */
  readonly title: string | null;
  /** What the agent does there right now. */
  readonly doing: string | null;
}

const lookingTools = new Set(["Screenshot", "ComputerAction", "OpenApp", "Browser"]);

const browserActionTexts: Readonly<Record<string, string>> = {
  open: "Opening a page",
  navigate: "Going to a page",
  back: "Going back",
  read: "Reading the page",
  find: "Looking through the page",
  click: "Clicking in the page",
  type: "Typing in the page",
  key: "Pressing a key in the page",
  scroll: "Scrolling the page",
  select: "Choosing from a list",
  screenshot: "Looking at the page",
};

/** The newest picture of the current turn; null before there is one. */
export function latestLiveFrame(messages: readonly Message[]): LiveFrame | null {
  // Calls without a result so far. A Map keeps insertion order, so the newest call comes last
  // among those left after the loop.
  const open = new Map<string, ToolCallPart>();
  let blob: string | null = null;
  let title: string | null = null;
  for (const part of messagesSinceLastUser(messages).flatMap(({ parts }) => parts)) {
    if (part.type === "tool_call") open.set(part.id, part);
    if (part.type !== "tool_result") continue;
    const call = open.get(part.callId);
    open.delete(part.callId);
    // Checked after the delete: a failed call is over and must not count as current, though its
    // picture and title are ignored.
    if (!call || part.isError || !lookingTools.has(call.name)) continue;
    // The last image of a result counts; a result without one keeps the earlier picture.
    blob = part.content.findLast((shown) => shown.type === "image")?.blob ?? blob;
    const text = part.content.find((said) => said.type === "text")?.text ?? "";
    title = windowTitle(call.name, text) ?? title;
  }
  if (blob === null) return null;
  // Other tools are passed over: with ComputerAction and then Read still open, ComputerAction is
  // what gets described.
  const doing = [...open.values()].findLast(({ name }) => computerTools.has(name));
  return { blob, title, doing: doing ? describeCall(doing) : null };
}

export const liveFrameOf = ({ messages }: SessionState) => latestLiveFrame(messages);

export const liveFrameText = (frame: LiveFrame | null): string =>
  frame?.doing ?? "Thinking about the next step";

/** The picture's description. */
export const livePictureText = ({ title }: LiveFrame): string =>
  title ? `${title}, as computer use last saw it` : "The latest screenshot";

/**
 * Wider than lookingTools: the two added names count as current work, but their results give no
 * picture. describeCall has no words for them, so the general line of liveFrameText shows.
 */
const computerTools = new Set([...lookingTools, "ComputerAccess", "FullControl"]);

/**
 * Gives null where the text tells no title, and the caller then keeps the one it had.
 */
function windowTitle(tool: string, text: string): string | null {
  if (tool === "Browser") return tabTitle(text);
  const app = screenshotApp(text);
  return app === "" ? "Your screen" : app;
}

function describeCall({ name, input }: ToolCallPart): string | null {
  const { app, action } = asRecord(input);
  switch (name) {
    case "ComputerAction": {
      // The first summary that isn't blank speaks for the whole batch of actions.
      const summaries = computerActions(input).map(({ summary }) => asString(summary).trim());
      return summaries.find(Boolean) ?? "Working in the app";
    }
    case "OpenApp":
      return typeof app === "string" ? `Opening ${app}` : "Opening an app";
    case "Screenshot":
      return "Looking at the window";
    case "Browser":
      // An action without a text of its own gives null rather than its raw name, which leads to
      // the general line as well.
      return browserActionTexts[asString(action)] ?? null;
    default:
      return null;
  }
}
