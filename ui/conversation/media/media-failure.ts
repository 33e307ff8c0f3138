/*
 * Turns the result text of a failed media tool into a kind and a sentence for the person. The
 * tool's prefix goes first, then a stop is looked for, then advice meant for the model is cut, and
 * the first pattern that fits the rest decides. All of this hangs on the wording of the messages:
 * one that fits no pattern ends as failed.
 */
import {
  ADMIN_CAN_CHANGE,
  CALL_CANCELLED,
  callFailed,
  refusalIsFinal,
  STOP_AND_TELL,
  TELL_THE_PERSON,
} from "@velmora/protocol/tool-texts";

export type Medium = "image" | "video" | "audio";

export interface MediaFailure {
  /** A `setup` failure goes away once somebody changes the settings. */
  readonly kind: "stopped" | "refused" | "setup" | "failed";
  readonly text: string;
}

const media = {
  image: { tool: "GenerateImage", noun: "image", noModel: /^No image model is available/ },
  video: { tool: "GenerateVideo", noun: "video", noModel: /^No video model is available/ },
  audio: {
    tool: "GenerateAudio",
    noun: "sound",
    noModel: /^(?:No sound model is available|No model here makes )/,
  },
} as const;

/** What the model is told to do next. */
const adviceToModels = [
  refusalIsFinal("prompt"),
  refusalIsFinal("request"),
  TELL_THE_PERSON,
  STOP_AND_TELL,
];
/**
 * The constant goes in as a pattern, so special characters in it would act as such.
 */
const stopped = new RegExp(`^(?:this operation was aborted|stopped|${CALL_CANCELLED})`, "i");
const refused = / refused this\b/;
const needsSetup =
  /^(?:Cannot reach |Model not found)|rejected the credentials|endpoint not found|\bhas no model "|is turned off\.$/;

/** What a media tool's failure means to the person who reads it. */
export function classifyMediaFailure(result: string, medium: Medium = "image"): MediaFailure {
  const { tool, noun, noModel } = media[medium];
  const prefix = callFailed(tool, "");
  let text = (result.startsWith(prefix) ? result.slice(prefix.length) : result).trim();
  if (stopped.test(text)) return { kind: "stopped", text: "Stopped before it finished." };
  // There is one pass in list order, so advice that comes to the end only after a later entry is
  // cut stays in.
  for (const advice of adviceToModels) {
    if (text.endsWith(advice)) text = text.slice(0, -advice.length);
  }
  if (text.endsWith(ADMIN_CAN_CHANGE)) {
    text = `${text.slice(0, -ADMIN_CAN_CHANGE.length)} An admin can change it.`;
  }
  if (refused.test(text)) return { kind: "refused", text };
  if (noModel.test(text) || needsSetup.test(text)) return { kind: "setup", text };
  return { kind: "failed", text: text || `The ${noun} could not be made.` };
}
