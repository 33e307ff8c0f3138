import { Splitter } from "../../kit/splitter.tsx";
import { clampBetween } from "./fractions.ts";
import type { PaneAction, PaneLayoutState } from "./pane-layout.ts";

const leastTranscriptWidth = 400;

export interface DockSplitterProps {
  sessionId: string;
  layout: PaneLayoutState;
  /** Of the transcript and the dock together, in pixels. */
  width: number;
  /** With the dock's share, while it is dragged. */
  onPreview: (dock: number) => void;
  dispatch: (action: PaneAction) => void;
}

/** The border between the transcript and the panes. */
export function DockSplitter(props: DockSplitterProps) {
  const { sessionId, layout, width, onPreview, dispatch } = props;
  const body = Math.max(width, 1);
  const min = Math.min(0.9, leastTranscriptWidth / body);
  const max = Math.max(min, 1 - (layout.columns.length * 328 + 8) / body);
  return (
    <Splitter
      orientation="vertical"
      label="Resize the panes"
      controls={`code-transcript-${sessionId}`}
      value={clampBetween(1 - layout.dock, min, max)}
      min={min}
      max={max}
      measure={() => body}
      onPreview={(value) => onPreview(1 - value)}
      onCommit={(value) => dispatch({ type: "resizeDock", dock: 1 - value })}
      onReset={() => dispatch({ type: "resetDock" })}
      className="w-2 shrink-0"
    />
  );
}
