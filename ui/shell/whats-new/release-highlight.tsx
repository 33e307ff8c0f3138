/*
 * Shows one highlight, with its clip or picture above the text if it has one.
 */
import { HighlightText } from "./highlight-text.tsx";
import { ReleaseClip } from "./release-clip.tsx";
import type { ReleaseHighlightItem } from "./release-notes.ts";

export function ReleaseHighlight({ item }: { item: ReleaseHighlightItem }) {
  return (
    <div className="flex flex-col gap-3">
      {item.media && <ReleaseClip media={item.media} />}
      <HighlightText item={item} />
    </div>
  );
}
