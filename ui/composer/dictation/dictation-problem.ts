/*
 * Translates whatever made dictation fail into a message and, where possible, a kind of help for
 * the notice to offer. Microphone errors are sorted by kind and by where the app runs, then comes
 * a server that lacks the method, and everything else goes through `describeError`.
 */
import { RpcError, RpcErrorCode } from "@velmora/protocol/rpc/jsonrpc";
import { describeError } from "../../client/describe-error.ts";
import { desktopBridge, isSidePanel } from "../../client/platform.ts";
import { MicrophoneError } from "./microphone.ts";

/** Why there is no dictation, and where that is mended. */
export interface DictationProblem {
  readonly message: string;
  readonly help?: "microphone-settings" | "extension-microphone" | "settings";
  /** The settings page that helps, such as `settings/general`. */
  readonly fix?: string;
  /** `info` is good news. */
  readonly tone?: "info";
}

export function dictationProblem(failure: unknown): DictationProblem {
  if (failure instanceof MicrophoneError) {
    const { message, kind } = failure;
    // Only a refused permission has a place where it can be granted; other kinds explain
    // themselves.
    if (kind !== "denied") return { message };
    if (isSidePanel) return { message, help: "extension-microphone" };
    if (desktopBridge) {
      return {
        message: `${message} Allow it in your system’s privacy settings, then try again.`,
        help: "microphone-settings",
      };
    }
    return { message: `${message} Allow it in the browser’s site settings, then try again.` };
  }
  if (failure instanceof RpcError && failure.code === RpcErrorCode.MethodNotFound)
    return { message: "This Velmora server is older than dictation. Update it to dictate." };
  const { message, fix } = describeError(failure);
  // `settings` is set only together with `fix`, so that its button has a page to open.
  return fix ? { message, help: "settings", fix } : { message };
}
