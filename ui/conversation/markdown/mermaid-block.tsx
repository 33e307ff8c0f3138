/*
 * Shows a mermaid block in a code frame, either as a drawn diagram or as highlighted source.
 * Streaming decides first: an unfinished block shows its source and has no toggle. After that the
 * person's choice counts, which starts with the diagram. The copy button is there in both states.
 */
import { Code, Workflow } from "lucide-react";
import { lazy, Suspense, useDeferredValue, useState } from "react";
import { useDocumentTheme } from "../../client/use-document-theme.ts";
import { CodeFrame } from "../../kit/code/code-frame.tsx";
import { HighlightedLines } from "../../kit/code/highlighted-lines.tsx";
import { useHighlightedLines } from "../../kit/code/use-highlighted-lines.ts";
import { CopyButton } from "../../kit/copy-button.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { Skeleton } from "../../kit/skeleton.tsx";

const DiagramRenderer = lazy(() => import("./diagram-renderer.tsx"));

interface Props {
  readonly source: string;
  readonly streaming: boolean;
}

/** A diagram, with its source one click away; while it is still written, only the source. */
export function MermaidBlock({ source, streaming }: Props) {
  const [showsSource, setShowsSource] = useState(false);
  // The diagram follows a change of theme in a later render of lower priority, so drawing it again
  // doesn't hold up the rest of the page.
  const theme = useDeferredValue(useDocumentTheme());
  return (
    <CodeFrame
      label="mermaid"
      actions={
        <>
          {!streaming && (
            <IconButton
              icon={showsSource ? Workflow : Code}
              label={showsSource ? "Show diagram" : "Show source"}
              onClick={() => setShowsSource(!showsSource)}
            />
          )}
          <CopyButton text={source} label="Copy source" />
        </>
      }
    >
      {streaming || showsSource ? (
        <DiagramSource source={source} streaming={streaming} />
      ) : (
        <Suspense fallback={<Skeleton className="mx-3.5 mb-3.5 h-40" />}>
          <DiagramRenderer source={source} theme={theme} />
        </Suspense>
      )}
    </CodeFrame>
  );
}

/**
 * Serves both the unfinished block and the finished one whose source was asked for; streaming
 * tells the highlighter which of the two it is.
 */
function DiagramSource({ source, streaming }: Props) {
  const lines = useHighlightedLines(source, "mermaid", !streaming);
  return <HighlightedLines lines={lines} streaming={streaming} />;
}
