/*
 * Shows how full the context window is and, below that, plan usage or cost. The simple form has a
 * header and one progress bar; the full form adds a segmented bar, a table that can be unfolded,
 * session figures and a button to compact. Bar and table both take their parts from
 * `contextSegments`, so order and colours agree. Nothing is fetched here: figures come in as
 * props, and compacting or opening the usage page is left to callbacks.
 */
import type { ContextUsage, SessionUsage } from "@velmora/protocol/domain";
import { useId, useState } from "react";
import { formatTokens } from "../../client/format-tokens.ts";
import { formatUsd } from "../../client/format-usd.ts";
import type { ProviderType } from "../../client/plan-usage.ts";
import { Button } from "../../kit/button.tsx";
import { classNames } from "../../kit/class-names.ts";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { contextSegments } from "./context-segments.ts";
import { FigureList } from "./figure-list.tsx";
import { PlanUsageOrCost } from "./plan-usage-or-cost.tsx";

export interface ContextBreakdownProps {
  context: ContextUsage;
  /**
   * While undefined, the session figures are left out and the cost is passed on as null.
   */
  usage: SessionUsage | undefined;
  provider: ProviderType | null;
  providerId: string | null | undefined;
  /** Without categories, where the person has no say in what fills the window. */
  simple: boolean;
  /**
   * Disables the compact button but leaves it in place, whereas `canCompact` decides whether it is
   * there at all.
   */
  busy: boolean;
  note: string | undefined;
  canCompact: boolean;
  onCompact: () => void;
  onOpenUsage: () => void;
}

/** What fills a conversation's context window, and what the conversation cost. */
export function ContextBreakdown(props: ContextBreakdownProps) {
  const { context, usage, simple, note } = props;
  return (
    <>
      {simple ? (
        <>
          <ContextHeader context={context} />
          <ProgressBar
            aria-label="Context window"
            value={context.used / context.limit}
            className="mt-2"
          />
          <p className="mt-2 text-muted text-sm">
            Older messages are summarized automatically when it fills up.
          </p>
          {note && <p className="mt-1 text-muted text-sm">{note}</p>}
        </>
      ) : (
        <FullBreakdown {...props} />
      )}
      <PlanUsageOrCost
        provider={props.provider}
        providerId={props.providerId}
        sessionCost={usage?.costUsd ?? null}
        onOpenUsage={props.onOpenUsage}
      />
    </>
  );
}

/**
 * Just the two numbers that the header needs, so it can also be drawn without a full
 * `ContextUsage`.
 */
type Fill = Pick<ContextUsage, "used" | "limit">;

/**
 * 45,300 of 200,000 gives 22.65, shown as 23%. The share is not capped, so 210,000 of 200,000
 * reads 105%. `limit` must be above zero for the division to give a usable figure.
 */
const fillText = ({ used, limit }: Fill) =>
  `${formatTokens(used)} / ${formatTokens(limit)} (${Math.round((used / limit) * 100)}%)`;

export function ContextHeader({ context }: { context: Fill }) {
  return (
    <div className="flex min-h-7 items-center justify-between gap-2">
      <h3 className="font-name">Context window</h3>
      <span className="text-secondary text-sm tabular-nums">{fillText(context)}</span>
    </div>
  );
}

/**
 * The details stay in the document while folded, merely `hidden`, so the id in `aria-controls`
 * refers to an existing element.
 */
function FullBreakdown(props: ContextBreakdownProps) {
  const { context, usage, busy, note, canCompact, onCompact } = props;
  const [isOpen, setIsOpen] = useState(false);
  const details = useId();
  // Measured against the threshold, not the limit: with a threshold of 160,000 and 150,000 used,
  // 10,000 are left even if the window holds 200,000. At zero or below, the text says that
  // compaction comes before the next request.
  const left = context.threshold - context.used;
  // Each part's width is its share of the limit, not of the tokens used, so the free room keeps
  // its true size. `shrink-0` holds the widths if the sum passes 100%, and the surplus is clipped.
  // Parts without tokens are skipped.
  return (
    <>
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-name">Context window</h3>
        <Button
          variant="ghost"
          size="sm"
          aria-label={isOpen ? "Hide the breakdown" : "Show the breakdown"}
          aria-expanded={isOpen}
          aria-controls={details}
          onClick={() => setIsOpen(!isOpen)}
          className="-mr-2 font-normal text-secondary text-sm tabular-nums"
        >
          {fillText(context)}
          <DisclosureChevron open={isOpen} />
        </Button>
      </div>
      <div className="mt-1 flex h-2 overflow-hidden rounded-full border border-subtle">
        {contextSegments(context).map(
          ({ label, tokens, fill }) =>
            tokens > 0 && (
              <span
                key={label}
                style={{ width: `${(tokens / context.limit) * 100}%` }}
                className={classNames("shrink-0", fill)}
              />
            ),
        )}
      </div>
      {note && <p className="mt-2 text-muted text-sm">{note}</p>}
      <div id={details} hidden={!isOpen} className="mt-2">
        <CategoryTable context={context} />
        {usage && <SessionFigures usage={usage} />}
      </div>
      <div className="mt-2 flex min-h-7 items-center justify-between gap-2">
        <span className="text-secondary text-sm">
          {left > 0
            ? `${formatTokens(left)} until auto-compact`
            : "Compacts before the next request"}
        </span>
        {canCompact && (
          <Button size="sm" disabled={busy} onClick={onCompact}>
            Compact session
          </Button>
        )}
      </div>
    </>
  );
}

/**
 * Keeps one decimal but drops a final ".0": 0.1234 gives "12.3%", 0.5 gives "50%" and 0.0004 gives
 * "0%".
 */
const shareText = (share: number) => `${(share * 100).toFixed(1).replace(/\.0$/, "")}%`;

/**
 * Unlike the bar, it also lists categories with zero tokens. Caption and column heads are there
 * for screen readers, and the coloured square ties a row to its part of the bar.
 */
function CategoryTable({ context }: { context: ContextUsage }) {
  return (
    <table className="w-full text-sm leading-6">
      <caption className="sr-only">Context window by category</caption>
      <thead className="sr-only">
        <tr>
          <th scope="col">Category</th>
          <th scope="col">Tokens</th>
          <th scope="col">Share</th>
        </tr>
      </thead>
      <tbody>
        {contextSegments(context).map(({ label, tokens, fill }) => (
          <tr key={label}>
            <th scope="row" className="text-left font-normal text-secondary">
              <span
                className={classNames(
                  "mr-2 inline-block size-2 rounded-xs ring-1 ring-(--vm-border)",
                  fill,
                )}
              />
              {label}
            </th>
            <td className="text-right tabular-nums">{formatTokens(tokens)}</td>
            <td className="w-14 text-right text-muted tabular-nums">
              {shareText(tokens / context.limit)}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function SessionFigures({ usage }: { usage: SessionUsage }) {
  const { input, output, cacheRead, cacheWrite, costUsd, tokensPerSecond } = usage;
  // One figure above zero is enough to show the pair, so a session that has written to the cache
  // but not read from it still shows "0" for reads.
  const isCached = cacheRead > 0 || cacheWrite > 0;
  // Figures that are not known go in as undefined instead of zero. A cost of 0 is known and is
  // formatted; null is not.
  return (
    <section aria-label="Session usage" className="mt-2 border-t border-subtle pt-2">
      <h4 className="font-name">Session usage</h4>
      <FigureList
        figures={{
          "Tokens in": formatTokens(input),
          "Tokens out": formatTokens(output),
          "Cache read / write": isCached
            ? `${formatTokens(cacheRead)} / ${formatTokens(cacheWrite)}`
            : undefined,
          Cost: costUsd === null ? undefined : formatUsd(costUsd),
          "Last reply":
            tokensPerSecond === null ? undefined : `${tokensPerSecond.toFixed(1)} tokens/s`,
        }}
      />
    </section>
  );
}
