/*
 * Lays out what is known of a generated picture, clip or sound: rows of label and value in a
 * definition list, and longer texts with a copy button below. Rows and texts leave themselves out
 * when they have nothing to show, so callers can pass optional values without checking them first.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import type { ReactNode } from "react";
import { formatUsd } from "../../client/format-usd.ts";
import { CopyButton } from "../../kit/copy-button.tsx";
import { formatGenerationTime } from "./media-times.ts";

/** A list of `MediaDetailRow`s, with `MediaDetailText`s below it. */
export function MediaDetails({ rows, children }: { rows: ReactNode; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-4">
      <dl className="divide-y divide-border-subtle">{rows}</dl>
      {children}
    </div>
  );
}

/** Nothing without a value. */
export function MediaDetailRow({ label, children }: { label: string; children?: ReactNode }) {
  // Only undefined and the empty string count as no value, so a seed of 0 still gets its row.
  if (children === undefined || children === "") return null;
  return (
    <div className="flex items-baseline justify-between gap-4 py-2 first:pt-0">
      <dt className="shrink-0 text-sm text-muted">{label}</dt>
      <dd className="min-w-0 text-right tabular-nums wrap-anywhere">{children}</dd>
    </div>
  );
}

/** What every kind of media knows of its making. */
export function MakingRows({ media }: { media: GeneratedImageMeta }) {
  const { seed, durationMs, costUsd, costEstimated } = media;
  // The cost is checked outside its row because that row has two children, which arrive as an
  // array and so would pass the check for undefined. A cost of 0 is shown.
  return (
    <>
      <MediaDetailRow label="Seed">{seed}</MediaDetailRow>
      <MediaDetailRow label="Time">
        {durationMs === undefined ? undefined : formatGenerationTime(durationMs)}
      </MediaDetailRow>
      {costUsd !== undefined && (
        <MediaDetailRow label="Cost">
          {formatUsd(costUsd)}
          {costEstimated && <span className="text-muted"> estimated</span>}
        </MediaDetailRow>
      )}
    </>
  );
}

/** Nothing without a text. */
export function MediaDetailText({ label, text }: { label: string; text: string | undefined }) {
  if (!text) return null;
  return (
    <section>
      <div className="flex items-center justify-between gap-2">
        <h3 className="text-sm text-muted">{label}</h3>
        <CopyButton text={text} label={`Copy ${label.toLowerCase()}`} size="xs" />
      </div>
      <p className="whitespace-pre-wrap wrap-anywhere">{text}</p>
    </section>
  );
}
