/*
 * Defines the columns for the four kinds of usage and renders a table for each. Every table gets
 * its entries from the matching grouping function, which picks its own rows, so all four can be
 * given the same list. A kind that nobody used yields no entries, and its table renders nothing.
 */
import type { UsageRow } from "@velmora/protocol/usage";
import { formatCount } from "../../kit/format-count.ts";
import {
  type ImageUsage,
  imageUsageByModel,
  type ModelUsage,
  type SoundUsage,
  soundUsageByModel,
  usageByModel,
  type VideoUsage,
  videoUsageByModel,
} from "./usage-by-model.ts";
import { countOf, formatDuration, formatUsageNumber } from "./usage-format.ts";
import { costText, type UsageColumn, UsageTable } from "./usage-table.tsx";

/**
 * Entries arrive with the most tokens first.
 */
const textColumns: readonly UsageColumn<ModelUsage>[] = [
  { label: "Requests", cell: ({ requests }) => formatCount(requests) },
  { label: "Tokens", cell: ({ tokens }) => formatUsageNumber(tokens) },
  {
    label: "Cost",
    // Covers the priced requests alone, so the cell's title says how many are missing from it.
    // With none missing there is no title.
    cell: ({ cost }) => costText(cost),
    title: ({ unpriced }) =>
      unpriced > 0 ? `${countOf(unpriced, "request")} without a price` : undefined,
  },
  {
    label: "Speed",
    // Null means that no request reported a speed, which a 0 would misstate.
    cell: ({ tokensPerSecond }) =>
      tokensPerSecond === null ? "—" : `${formatCount(Math.round(tokensPerSecond))} tokens/s`,
  },
];

/**
 * One object serves three lists of columns, because its cell asks for no more than the two fields
 * that images, videos and sounds have in common.
 */
const mediaCost = {
  label: "Cost",
  // The mark appears as soon as part of the cost is estimated, even if the rest isn't.
  cell: ({ cost, estimated }: { cost: number | null; estimated: number }) => (
    <>
      {costText(cost)}
      {estimated > 0 && <span className="ml-1 text-sm text-muted">estimate</span>}
    </>
  ),
};

/**
 * With two columns this table passes fits as true; the others have three or four.
 */
const imageColumns: readonly UsageColumn<ImageUsage>[] = [
  { label: "Images", cell: ({ images }) => formatCount(images) },
  mediaCost,
];

const videoColumns: readonly UsageColumn<VideoUsage>[] = [
  { label: "Videos", cell: ({ videos }) => formatCount(videos) },
  { label: "Length", cell: ({ seconds }) => formatDuration(seconds) },
  mediaCost,
];

const soundColumns: readonly UsageColumn<SoundUsage>[] = [
  { label: "Sounds", cell: ({ sounds }) => formatCount(sounds) },
  { label: "Length", cell: ({ seconds }) => formatDuration(seconds) },
  {
    label: "Characters",
    // Sounds may come without a count of characters, which adds up to 0 and shows as a dash.
    cell: ({ chars }) => (chars === 0 ? "—" : formatCount(chars)),
    className: "narrow:hidden",
  },
  mediaCost,
];

/** What each model was used for: texts first, then pictures, clips and sounds. */
export function UsageTables({ rows }: { rows: readonly UsageRow[] }) {
  return (
    <>
      <UsageTable id="usage.byModel" models={usageByModel(rows)} columns={textColumns} />
      <UsageTable id="usage.images" models={imageUsageByModel(rows)} columns={imageColumns} />
      <UsageTable id="usage.videos" models={videoUsageByModel(rows)} columns={videoColumns} />
      <UsageTable id="usage.audio" models={soundUsageByModel(rows)} columns={soundColumns} />
    </>
  );
}
