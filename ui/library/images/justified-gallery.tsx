import type { GeneratedImage } from "@velmora/protocol/images";
import type { ReactNode } from "react";
import { useElementSize } from "../../client/use-element-size.ts";
import { useNearView } from "../../client/use-near-view.ts";
import { GalleryTile } from "./gallery-tile.tsx";
import { justifiedRows } from "./justified-rows.ts";

const GAP = 6;
const FIRST_WIDTH = 960;
const rowHeight = (width: number) => (width < 560 ? 132 : 216);
/** How far beyond the window's edges tiles are ready, in pixels. */
const MARGIN = 400;

interface Props {
  items: readonly GeneratedImage[];
  onOpen: (index: number) => void;
}

/** Everything in rows that fill the width. Rows far from what is in view only keep their place. */
export function JustifiedGallery({ items, onOpen }: Props) {
  const { ref, width: measured } = useElementSize();
  const width = measured || FIRST_WIDTH;
  const rows = justifiedRows(items.map(tileAspect), width, rowHeight(width), GAP);
  let first = 0;
  return (
    // biome-ignore lint/a11y/useSemanticElements: rows stand between it and its items
    <div ref={ref} role="list" aria-label="Images" className="flex flex-col gap-1.5">
      {rows.map(({ height, widths }, at) => {
        const start = first;
        first += widths.length;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a row is a place in the list, whatever stands there
          <Row key={at} height={height}>
            {() =>
              widths.map((tileWidth, offset) => {
                const item = items[start + offset];
                return (
                  item && (
                    // biome-ignore lint/a11y/useSemanticElements: its list isn't right around it
                    <div
                      role="listitem"
                      key={`${item.blob} ${item.createdAt}`}
                      style={{ width: tileWidth, height }}
                      className="@container relative shrink-0 overflow-hidden rounded-md bg-fill-ghost-hover"
                    >
                      <GalleryTile item={item} onOpen={() => onOpen(start + offset)} />
                    </div>
                  )
                );
              })
            }
          </Row>
        );
      })}
    </div>
  );
}

function Row({ height, children }: { height: number; children: () => ReactNode }) {
  const { ref, isNear } = useNearView(MARGIN);
  return (
    <div ref={ref} style={{ height }} className="flex gap-1.5">
      {isNear && children()}
    </div>
  );
}

const SOUND_ASPECT = 16 / 10;

/** Panoramas and strips take no more room than they are worth. */
export function tileAspect({
  kind,
  width,
  height,
}: Pick<GeneratedImage, "height" | "kind" | "width">): number {
  if (kind === "audio") return SOUND_ASPECT;
  return width && height ? Math.min(2.5, Math.max(0.5, width / height)) : 1;
}
