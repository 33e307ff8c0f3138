/*
 * Chooses the component for a pane by its id and renders it with the props it was given. The
 * components are lazy, so Suspense shows a spinner until the chosen module has arrived.
 */
import { type ComponentType, lazy, Suspense } from "react";
import { Spinner } from "../kit/spinner.tsx";
import { PaneFrame } from "./dock/pane-frame.tsx";
import { type PaneId, paneTitles } from "./dock/pane-kinds.ts";
import type { PaneContentProps } from "./pane-files.ts";

/** Each pane's file loads when the pane is first opened. */
const panes: Readonly<Record<PaneId, ComponentType<PaneContentProps>>> = {
  terminal: lazy(() => import("./terminal-pane.tsx")),
  diff: lazy(() => import("./diff-pane.tsx")),
  browser: lazy(() => import("./browser-pane.tsx")),
  files: lazy(() => import("./files-pane.tsx")),
  tasks: lazy(() => import("./tasks-pane.tsx")),
  plan: lazy(() => import("./plan-pane.tsx")),
  artifact: lazy(() => import("./artifact-pane.tsx")),
  side: lazy(() => import("./side-pane.tsx")),
};

export function PaneContent(props: PaneContentProps) {
  const { frame } = props;
  // Looked up from a table built once per module. Calling lazy during render would create a new
  // component type each time and lose the pane's state.
  const Pane = panes[frame.pane];
  const title = paneTitles[frame.pane];
  // Uses the same frame and title lookup as the pane itself, so the frame is already there during
  // loading.
  const waiting = (
    <PaneFrame frame={frame} title={title}>
      <div className="m-auto text-muted">
        <Spinner label={`Loading ${title}`} />
      </div>
    </PaneFrame>
  );
  return (
    <Suspense fallback={waiting}>
      <Pane {...props} />
    </Suspense>
  );
}
