/** The page that draws one artifact, away from the app's own page, storage and connection. */
import type { ArtifactRenderMessage, ArtifactRuntimeMessage } from "../client/sandbox-messages.ts";
import pageStyles from "./artifact/artifact-page.css?inline";
import { drawArtifact } from "./artifact/draw-artifact.ts";

const tell = (message: ArtifactRuntimeMessage) => window.parent.postMessage(message, "*");
/**
 * Anything can be thrown in JavaScript, so values that aren't an `Error` are turned into strings.
 */
const tellError = (error: unknown) =>
  tell({ type: "error", message: error instanceof Error ? error.message : String(error) });

const style = document.createElement("style");
style.textContent = pageStyles;
document.head.append(style);

// Some error events carry no error object; their message is used then.
window.addEventListener("error", ({ error, message }) => tellError(error ?? message));
window.addEventListener(
  "message",
  async ({ source, data }: MessageEvent<ArtifactRenderMessage>) => {
    // Messages from other windows, or of another shape, are ignored.
    if (source !== window.parent || data?.type !== "render" || typeof data.content !== "string")
      return;
    try {
      await drawArtifact(data, tellError);
      tell({ type: "rendered" });
    } catch (error) {
      tellError(error);
    }
  },
);
// Sent last, once the listener is in place, so that a render message sent in reply isn't missed.
tell({ type: "ready" });
