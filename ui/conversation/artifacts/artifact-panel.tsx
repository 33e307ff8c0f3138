/*
 * Shows the open artifact with its header controls beside the conversation. The UI store holds
 * which artifact, version, view and width are wanted; the controls write to it through
 * updateArtifact, and the panel follows. The content is loaded for the wanted version and handed
 * to the body, while the summary supplies title and version numbers before it arrives.
 */
import type { ArtifactSummary } from "@velmora/protocol/workspaces";
import { Download, Maximize2, Minimize2, X } from "lucide-react";
import { memo } from "react";
import { artifactFileName } from "../../client/artifact-file-name.ts";
import { downloadText } from "../../client/download-text.ts";
import { type OpenArtifact, useUiStore } from "../../client/ui-store.ts";
import { CopyButton } from "../../kit/copy-button.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { SegmentedControl } from "../../kit/segmented-control.tsx";
import { ArtifactBody, artifactViews } from "./artifact-body.tsx";
import { RENDERED_ARTIFACT_TYPES } from "./artifact-kinds.ts";
import { ArtifactSidePanel } from "./artifact-side-panel.tsx";
import { ArtifactVersionPicker } from "./artifact-version-picker.tsx";
import { useArtifact } from "./use-artifact.ts";

export interface ArtifactPanelProps {
  state: OpenArtifact;
  summary: ArtifactSummary | undefined;
}

/** An artifact beside its conversation. */
export const ArtifactPanel = memo(function ArtifactPanel({ state, summary }: ArtifactPanelProps) {
  // Read without subscribing, as only the actions are needed; what changes comes in through the
  // props.
  const { updateArtifact, closeArtifact } = useUiStore.getState();
  // A version in the state pins the panel to it. Without one the summary's version is loaded, so a
  // newer summary changes the query and moves the panel along.
  const { data, error } = useArtifact(state.artifactId, state.version ?? summary?.version);
  // This is the version on screen, not the one asked for: useArtifact keeps the previous content
  // in place while another version loads.
  const shown = data?.content.version;
  // With neither a summary nor data this is 1, which keeps the version picker hidden.
  const latest = summary?.versions ?? data?.versions ?? 1;
  // False until data has arrived. The body then gets "code", which does no harm, since without
  // data it shows only the skeleton or the error.
  const canPreview = data !== undefined && RENDERED_ARTIFACT_TYPES.includes(data.type);
  const { expanded } = state;
  return (
    <ArtifactSidePanel label="Artifact" className={expanded ? "left-2" : "w-[62%]"}>
      <header className="flex h-[41px] shrink-0 items-center gap-1 border-b border-subtle pr-1.5 pl-3.5">
        <h2 className="min-w-0 flex-1 truncate font-semibold">{data?.title ?? summary?.title}</h2>
        {shown !== undefined && latest > 1 && (
          <ArtifactVersionPicker
            shown={shown}
            latest={latest}
            onVersion={(version) => updateArtifact({ version })}
          />
        )}
        {canPreview && (
          <SegmentedControl
            size="sm"
            aria-label="View"
            items={artifactViews}
            value={state.view}
            onValueChange={(view) => updateArtifact({ view })}
          />
        )}
        {data && (
          <>
            <CopyButton text={data.content.content} label="Copy content" />
            <IconButton
              icon={Download}
              label="Download"
              onClick={() => downloadText(artifactFileName(data), data.content.content)}
            />
          </>
        )}
        <IconButton
          icon={expanded ? Minimize2 : Maximize2}
          label={expanded ? "Exit full width" : "Full width"}
          onClick={() => updateArtifact({ expanded: !expanded })}
          className="narrow:hidden"
        />
        <IconButton icon={X} label="Close" onClick={closeArtifact} />
      </header>
      <div className="flex min-h-0 flex-1 flex-col">
        <ArtifactBody data={data} error={error} view={canPreview ? state.view : "code"} />
      </div>
    </ArtifactSidePanel>
  );
});
