/*
 * Chooses how one artifact is drawn: a skeleton or an alert while there is no data, its
 * highlighted source, or a live frame. What the frame's page reports is queued under the id and
 * version it was drawn from, so a late report isn't booked on another version.
 */
import { CircleAlert } from "lucide-react";
import { artifactLanguage } from "../../client/artifact-language.ts";
import { describeError } from "../../client/describe-error.ts";
import { useDocumentTheme } from "../../client/use-document-theme.ts";
import { HighlightedLines } from "../../kit/code/highlighted-lines.tsx";
import { useHighlightedLines } from "../../kit/code/use-highlighted-lines.ts";
import { Icon } from "../../kit/icon.tsx";
import { useImageRefs } from "../markdown/image-refs-provider.tsx";
import { ArtifactFrame } from "./artifact-frame.tsx";
import { RENDERED_ARTIFACT_TYPES } from "./artifact-kinds.ts";
import { ArtifactSkeleton } from "./artifact-skeleton.tsx";
import { queueArtifactState } from "./artifact-states.ts";
import type { ArtifactWithContent } from "./use-artifact.ts";

export const artifactViews = [
  { value: "preview", label: "Preview" },
  { value: "code", label: "Code" },
] as const;
export type ArtifactView = (typeof artifactViews)[number]["value"];

export interface ArtifactBodyProps {
  data: ArtifactWithContent | undefined;
  error: unknown;
  view: ArtifactView;
}

/** An artifact as it looks, or as it is written. */
export function ArtifactBody({ data, error, view }: ArtifactBodyProps) {
  const theme = useDocumentTheme();
  const images = useImageRefs();
  // Data goes before an error: if a later request fails while earlier content is still held, that
  // content stays on screen and the error isn't shown.
  if (!data) {
    if (!error) return <ArtifactSkeleton />;
    return (
      <p role="alert" className="m-auto flex items-center gap-2 p-6 text-danger-text">
        <Icon icon={CircleAlert} />
        {describeError(error).message}
      </p>
    );
  }
  const { id, type, language, content } = data;
  // The requested view is only a wish. A type outside the rendered list shows its source even when
  // "preview" is asked for.
  if (view === "code" || !RENDERED_ARTIFACT_TYPES.includes(type))
    return <ArtifactCodeView code={content.content} language={artifactLanguage(type, language)} />;
  // The frame sends its content once per loaded page, so new content has to come with a new key.
  // Going from version 2 to 3, or changing the theme, drops the running page and starts another in
  // its loading state.
  return (
    <ArtifactFrame
      key={`${id}:${content.version}:${theme}`}
      type={type}
      content={content.content}
      theme={theme}
      images={images}
      onState={(state, initial) => queueArtifactState(id, content.version, state, initial)}
    />
  );
}

function ArtifactCodeView({ code, language }: { code: string; language: string }) {
  const lines = useHighlightedLines(code, language, true);
  return (
    <div className="vm-code size-full overflow-auto">
      <HighlightedLines lines={lines} streaming={false} lineNumbers />
    </div>
  );
}
