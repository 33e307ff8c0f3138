import { type ComponentType, lazy, Suspense } from "react";
import { Spinner } from "../kit/spinner.tsx";
import { PaneFrame } from "./dock/pane-frame.tsx";
import { type PaneId, paneTitles } from "./dock/pane-kinds.ts";
import type { PaneContentProps } from "./pane-files.ts";

const files = import.meta.glob<{ default: ComponentType<PaneContentProps> }>("./*-pane.tsx");

/** Each pane's file loads when the pane is first opened. */
const panes = Object.fromEntries(
  Object.entries(files).map(([path, load]) => [path.slice(2, -"-pane.tsx".length), lazy(load)]),
) as Partial<Record<PaneId, ComponentType<PaneContentProps>>>;

export function PaneContent(props: PaneContentProps) {
  const { frame } = props;
  const Pane = panes[frame.pane];
  const title = paneTitles[frame.pane];
  const waiting = (
    <PaneFrame frame={frame} title={title}>
      <div className="m-auto text-muted">
        {Pane ? <Spinner label={`Loading ${title}`} /> : "This pane isn’t there yet."}
      </div>
    </PaneFrame>
  );
  if (!Pane) return waiting;
  return (
    <Suspense fallback={waiting}>
      <Pane {...props} />
    </Suspense>
  );
}
