/*
 * Draws the Artifact pane: a hint while there is nothing to show, else one artifact with its
 * title, version picker, view switch and menu. The outer component picks the summary, and the
 * inner one loads the content of the wanted version. The choice of version and view isn't kept
 * here: it comes in as `artifactView`, and the controls hand changes to `onArtifactView`.
 */
import type { ArtifactSummary } from "@velmora/protocol/workspaces";
import { artifactFileName } from "../client/artifact-file-name.ts";
import { copyText } from "../client/copy-text.ts";
import { downloadText } from "../client/download-text.ts";
import { ArtifactBody, artifactViews } from "../conversation/artifacts/artifact-body.tsx";
import { RENDERED_ARTIFACT_TYPES } from "../conversation/artifacts/artifact-kinds.ts";
import { ArtifactVersionPicker } from "../conversation/artifacts/artifact-version-picker.tsx";
import { useArtifact } from "../conversation/artifacts/use-artifact.ts";
import { ImageRefProvider } from "../conversation/markdown/image-refs-provider.tsx";
import { MenuItem } from "../kit/menu.tsx";
import { SegmentedControl } from "../kit/segmented-control.tsx";
import { latestArtifact } from "./artifact-view.ts";
import { PaneFrame, PaneTitle } from "./dock/pane-frame.tsx";
import type { PaneContentProps } from "./pane-files.ts";

export default function ArtifactPane(props: PaneContentProps) {
  const { frame, artifacts, artifactView, messages } = props;
  // An id that isn't among the artifacts falls back to the newest, so the hint below shows only
  // when there are none.
  const summary = latestArtifact(artifacts, artifactView.artifactId);
  if (!summary) {
    return (
      <PaneFrame frame={frame} title="Artifact">
        <p className="m-auto max-w-96 p-6 text-center text-muted">
          Nothing to show yet. When the assistant shows you a page, a diagram or a document, it
          opens here.
        </p>
      </PaneFrame>
    );
  }
  // The key mounts the inner component anew for another artifact, so no state held below it
  // carries over from the one before.
  return (
    <ImageRefProvider messages={messages}>
      <ShownArtifact key={summary.id} {...props} summary={summary} />
    </ImageRefProvider>
  );
}

function ShownArtifact(props: PaneContentProps & { summary: ArtifactSummary }) {
  const { frame, summary, artifactView, onArtifactView } = props;
  // A null version follows the summary's, so the pane moves on when that changes; a chosen number
  // stays put.
  const { data, error } = useArtifact(summary.id, artifactView.version ?? summary.version);
  // The version that was loaded, not the one asked for; undefined until then, which keeps the
  // picker hidden.
  const shown = data?.content.version;
  const latest = summary.versions;
  // The summary's type serves until the content is there, so the view switch needn't wait for it.
  const canPreview = RENDERED_ARTIFACT_TYPES.includes(data?.type ?? summary.type);
  // A type that can't be rendered is shown as code, whatever was chosen; the choice itself stays
  // untouched.
  const view = canPreview ? artifactView.view : "code";
  return (
    <PaneFrame
      frame={frame}
      title="Artifact"
      start={
        <>
          <PaneTitle>{data?.title ?? summary.title}</PaneTitle>
          <span className="flex-1" />
          {shown !== undefined && latest > 1 && (
            <ArtifactVersionPicker
              shown={shown}
              latest={latest}
              onVersion={(version) => onArtifactView({ version: version ?? null })}
            />
          )}
          {canPreview && (
            <SegmentedControl
              size="xs"
              aria-label="View"
              items={artifactViews}
              value={view}
              onValueChange={(next) => onArtifactView({ view: next })}
            />
          )}
        </>
      }
      menu={
        data && (
          <>
            <MenuItem onClick={() => copyText(data.content.content)}>Copy content</MenuItem>
            <MenuItem onClick={() => downloadText(artifactFileName(data), data.content.content)}>
              Download
            </MenuItem>
          </>
        )
      }
    >
      <ArtifactBody data={data} error={error} view={view} />
    </PaneFrame>
  );
}
