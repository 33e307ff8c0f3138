/*
 * Draws the line of a step on a file in one of two forms. When the path can be opened, the verb
 * toggles the detail and the path is a button of its own; otherwise the whole line is a
 * DisclosureButton. Paths are shown relative to the workspace root, and openPath gets that same
 * form.
 */
import { type ReactNode, useContext } from "react";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import { OpenPathContext } from "../markdown/open-path-context.ts";
import { DisclosureButton } from "./disclosure-button.tsx";
import { relativeToRoot } from "./file-paths.ts";
import { WorkspaceRootContext } from "./step-contexts.ts";

interface Props {
  readonly open: boolean;
  readonly onToggle: () => void;
  readonly running: boolean;
  readonly verb: string;
  readonly path: string;
  /** What stands behind the path. */
  readonly children?: ReactNode;
}

/** The line of a step on a file; where the page has a Files pane, the path opens there. */
export function PathStepHeader({ open, onToggle, running, verb, path, children }: Props) {
  const openPath = useContext(OpenPathContext);
  const shown = relativeToRoot(path, useContext(WorkspaceRootContext));
  // With the root /work, /work/a.ts becomes a.ts and can open, while /tmp/b.ts stays as it is and
  // counts as outside.
  const isOutside = shown === path && path.startsWith("/");
  if (!openPath || !path || isOutside) {
    return (
      <DisclosureButton open={open} onToggle={onToggle}>
        {running && <ThinkingDots />}
        <span className="truncate">
          {verb} <span className="text-primary">{shown}</span>
        </span>
        {children}
      </DisclosureButton>
    );
  }
  // Buttons must not nest, so the two stand side by side: the first stretches over the whole line,
  // and relative lifts the path above it to take its own clicks.
  return (
    <div className="relative flex min-h-6 w-fit max-w-full items-center gap-1.5 text-base text-secondary hover:text-primary">
      <button
        type="button"
        aria-expanded={open}
        onClick={onToggle}
        className="flex shrink-0 items-center gap-1.5 rounded-sm after:absolute after:inset-0"
      >
        {running && <ThinkingDots />}
        {verb}
      </button>
      <button
        type="button"
        title="Open in Files"
        onClick={() => openPath(shown)}
        className="relative truncate rounded-sm text-primary underline-offset-2 hover:underline"
      >
        {shown}
      </button>
      {children}
      <DisclosureChevron open={open} />
    </div>
  );
}
