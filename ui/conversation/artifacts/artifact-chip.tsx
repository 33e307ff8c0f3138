/*
 * Draws the button that stands for an artifact in a conversation and opens or hides it. While the
 * call is still being written, its fields come from partial JSON, and the button stays disabled
 * until an artifact with the same identifier is found. Where a pane context exists it decides what
 * is shown; otherwise the artifact panel in the UI store does.
 */
import { artifactIdForPath } from "@velmora/protocol/workspaces";
import { useContext } from "react";
import { useUiStore } from "../../client/ui-store.ts";
import { Icon } from "../../kit/icon.tsx";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import type { ArtifactChipProps } from "../cards/turn-cards.ts";
import { readPartialJsonString } from "../steps/read-partial-json-string.ts";
import { asRecord, asString } from "../steps/tool-call-input.ts";
import { artifactKind } from "./artifact-kinds.ts";
import { ArtifactPaneContext } from "./artifact-pane-context.ts";

/** Something that the assistant made beside its answer. */
export function ArtifactChip(props: ArtifactChipProps) {
  const { sessionId, call, artifacts, inputText = "", status } = props;
  const pane = useContext(ArtifactPaneContext);
  const panel = useUiStore((state) => state.artifact);
  const { openArtifact, closeArtifact } = useUiStore.getState();

  const input = asRecord(call.input);
  // The parsed input goes first, then the raw text received so far. An empty string counts as
  // missing too, and a field found in neither place ends as "".
  const field = (name: string) =>
    asString(input[name]) || (readPartialJsonString(inputText, name) ?? "");
  const path = field("file_path");
  // Without an identifier in the call, one is derived from the file path. With neither, this stays
  // empty.
  const identifier = field("identifier") || (path && artifactIdForPath(path));
  const artifact = Object.values(artifacts).find((each) => each.identifier === identifier);
  // The store's panel has to match both the session and the artifact, so one opened from another
  // session doesn't count as shown here.
  const isShown =
    artifact !== undefined &&
    (pane
      ? pane.shown === artifact.id
      : panel?.sessionId === sessionId && panel.artifactId === artifact.id);
  // The stored type wins over the one in the call, which may be half written; artifactKind falls
  // back to "code" for an unknown one.
  const { label, icon } = artifactKind(artifact?.type ?? field("type"));

  const toggle = () => {
    if (!artifact) return;
    if (pane) pane.toggle(artifact.id);
    else if (isShown) closeArtifact();
    else openArtifact(sessionId, artifact.id);
  };
  return (
    <button
      type="button"
      disabled={!artifact}
      aria-expanded={artifact && isShown}
      onClick={toggle}
      className="flex w-full max-w-md items-center gap-3 rounded-lg border bg-surface p-2.5 text-left font-ui text-base enabled:hover:bg-fill-ghost-hover"
    >
      <span className="grid size-10 shrink-0 place-items-center rounded-md bg-background-sunken text-secondary">
        <Icon icon={icon} size="md" />
      </span>
      <span className="min-w-0 flex-1">
        <span className="block truncate font-name">
          {artifact?.title || field("title") || path.split("/").at(-1) || "Artifact"}
        </span>
        <span className="flex items-center gap-1.5 text-muted text-sm">
          {status === "writing" ? (
            <>
              <ThinkingDots /> Writing…
            </>
          ) : status === "failed" ? (
            <span className="text-danger-text">Failed</span>
          ) : (
            artifact && `${label}${artifact.versions > 1 ? ` · v${artifact.version}` : ""}`
          )}
        </span>
      </span>
      {artifact && <span className="pr-1.5 text-secondary">{isShown ? "Hide" : "Open"}</span>}
    </button>
  );
}
