/*
 * Shows the kit's small status pieces side by side: badges, keys, spinners, progress, notices, a
 * settings row, skeletons and an empty state. It holds no state and takes no props, so what it
 * passes down is the same on each render. Times such as "2 minutes ago" are plain text and do not
 * count on, and the buttons have no handlers.
 */
import { FolderOpen, Plug, Plus } from "lucide-react";
import { Badge } from "../kit/badge.tsx";
import { Button } from "../kit/button.tsx";
import { DiffStat } from "../kit/diff-stat.tsx";
import { EmptyState } from "../kit/empty-state.tsx";
import { IconTile, SETTING_LIST_ROW_CLASS } from "../kit/icon-tile.tsx";
import { Kbd } from "../kit/kbd.tsx";
import { Notice } from "../kit/notice.tsx";
import { ProgressBar } from "../kit/progress-bar.tsx";
import { ProgressRing } from "../kit/progress-ring.tsx";
import { Skeleton } from "../kit/skeleton.tsx";
import { Spinner } from "../kit/spinner.tsx";
import { ThinkingDots } from "../kit/thinking-dots.tsx";
import { GalleryRow, GallerySection } from "./gallery-section.tsx";

/**
 * `as const` keeps the literal types; as a plain `string[]` the entries would not fit the `tone`
 * prop of `Badge`. The list is a hand-kept copy of that union, so a tone added there compiles
 * without appearing here. The entries also serve as React keys and must stay distinct.
 */
const tones = ["neutral", "accent", "success", "warning", "danger"] as const;

/**
 * Progress values are given as fractions, so 0.3 is 30 percent. The three rings differ in nothing
 * but their value, and one notice leaves out `tone` to show the default look. The settings row is
 * put together by hand from the shared row class and an icon tile, with the green dot passed as
 * the tile's child.
 */
export function StatesSection() {
  return (
    <GallerySection title="States">
      <GalleryRow>
        {tones.map((tone) => (
          <Badge key={tone} tone={tone}>
            {tone}
          </Badge>
        ))}
        <Kbd>Esc</Kbd>
        <Kbd>↵</Kbd>
      </GalleryRow>
      <GalleryRow>
        <Spinner label="Loading" />
        <Spinner size="md" />
        <Spinner size="lg" />
        <ThinkingDots label="Thinking" />
        <ProgressRing value={0.3} aria-label="Context" />
        <ProgressRing value={0.8} aria-label="Context" />
        <ProgressRing value={0.95} aria-label="Context" />
        <DiffStat added={1218} removed={4} />
      </GalleryRow>
      <ProgressBar value={0.4} aria-label="Download" />
      <ProgressBar value={0.8} tone="warning" aria-label="Disk" />
      <Notice
        tone="warning"
        title="Office server doesn’t answer."
        action={<Button size="sm">Try now</Button>}
      >
        Tried 2 minutes ago; the next try is in 3.
      </Notice>
      <Notice tone="danger">The key was refused.</Notice>
      <Notice tone="info">Velmora 0.11 is ready.</Notice>
      <Notice tone="success">Everybody is up to date.</Notice>
      <Notice>Only you can see this.</Notice>
      <div className={SETTING_LIST_ROW_CLASS}>
        <IconTile icon={Plug}>
          <span className="block size-2.5 rounded-full border-2 border-(--vm-surface) bg-success" />
        </IconTile>
        <div className="min-w-0 flex-1">
          <p className="truncate font-name">Workshop</p>
          <p className="truncate text-sm text-muted">llama.cpp · 192.168.1.20</p>
        </div>
        <Button size="sm">Edit</Button>
      </div>
      <div className="flex flex-col gap-2">
        <Skeleton className="w-2/3" />
        <Skeleton />
        <Skeleton className="w-1/2" />
      </div>
      <EmptyState
        icon={FolderOpen}
        title="No folders yet"
        description="Add the folders that Velmora may work in."
        action={
          <Button leadingIcon={Plus} size="sm">
            Add folder
          </Button>
        }
      />
    </GallerySection>
  );
}
