import { use } from "react";
import { type DiagramTheme, drawDiagram } from "./draw-diagram.ts";

interface Props {
  readonly source: string;
  readonly theme: DiagramTheme;
}

/** Loaded with the first diagram. Suspends until its drawing is ready. */
export default function DiagramRenderer({ source, theme }: Props) {
  const drawing = use(drawDiagram(source, theme));
  if ("error" in drawing) {
    return (
      <p className="px-3.5 pb-3 font-ui text-base wrap-anywhere whitespace-pre-wrap text-danger-text">
        This diagram couldn’t be rendered: {drawing.error}
      </p>
    );
  }
  return (
    <div
      className="vm-diagram overflow-x-auto px-3.5 pb-3"
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the renderer cleans its drawing itself
      dangerouslySetInnerHTML={{ __html: drawing.svg }}
    />
  );
}
