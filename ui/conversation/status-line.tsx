/*
 * Draws the line that tells what a running turn does, with elapsed time, tokens and context use
 * beside it outside the side panel. `StatusLine` takes a throttled `turnStatus` from the
 * conversation's store and a ticking `now`; `useChangedAt` turns both into the time of the last
 * token change, from which `Figures` estimates tokens that haven't been reported yet. It keeps no
 * store alive itself, so another view must retain the conversation.
 */
import { useContext, useState } from "react";
import { formatElapsed } from "../client/format-elapsed.ts";
import { formatTokens } from "../client/format-tokens.ts";
import { isSidePanel } from "../client/platform.ts";
import { useNowTicker } from "../client/use-now-ticker.ts";
import { fractionTone } from "../kit/fraction.ts";
import { ThinkingDots } from "../kit/thinking-dots.tsx";
import { PhaseText } from "./phase-text.tsx";
import { useSessionSelector } from "./session-stores.ts";
import { TranscriptViewContext } from "./transcript-view.ts";
import { QUEUE_TOOLTIP, type TurnStatus, turnStatus } from "./turn-status.ts";
import { usePhaseText } from "./use-phase-text.ts";

const STATUS_THROTTLE_MS = 150;
/** How long a model may be silent before the count goes on by its usual speed. */
const EXTRAPOLATE_AFTER_MS = 1500;

const toneClasses = { danger: "text-danger-text", warning: "text-warning-text", muted: "" };

export interface StatusLineProps {
  sessionId: string;
  /** Also while a group of steps says what runs. */
  withActivity?: boolean;
}

/** What the agent does right now, for how long, and how much it has written. */
export function StatusLine({ sessionId, withActivity = false }: StatusLineProps) {
  const status = useSessionSelector(sessionId, turnStatus, STATUS_THROTTLE_MS);
  const now = useNowTicker(status !== null);
  const tokensSince = useChangedAt(status?.tokens ?? 0, now);
  const phaseText = usePhaseText(status?.phase ?? null);
  const view = useContext(TranscriptViewContext);

  // The hooks stand above these returns because React needs the same ones on each render.
  if (!status || status.image) return null;
  const isRetrying = status.phase === "retrying";
  // An activity hides the line unless the caller asks for it or the view is verbose; a retry shows
  // in spite of it.
  if (status.activity && !withActivity && view !== "verbose" && !isRetrying) return null;

  return (
    <p
      role="status"
      aria-live="off"
      title={status.queued === null ? undefined : QUEUE_TOOLTIP}
      data-first="line"
      data-last="line"
      className="flex flex-wrap items-center gap-x-2 text-base text-secondary"
    >
      <ThinkingDots />
      {isRetrying ? (
        <span>Connection interrupted. Retry {status.retryAttempt ?? 1} of 10</span>
      ) : phaseText ? (
        <PhaseText text={phaseText} />
      ) : (
        <span>{status.verb}…</span>
      )}
      {!isSidePanel && <Figures status={status} now={now} tokensSince={tokensSince} />}
    </p>
  );
}

interface FiguresProps {
  status: TurnStatus;
  now: number;
  tokensSince: number;
}

function Figures({ status, now, tokensSince }: FiguresProps) {
  const { since, tokens, generating, rate, contextUsed, contextLimit } = status;
  const showsAll = status.phase !== "retrying";
  const silence = now - tokensSince - EXTRAPOLATE_AFTER_MS;
  // With a `rate` of 40 and the last change 4000 ms ago, `silence` is 2500 and 100 tokens are
  // added, marked with ≈. The next change of `tokens` starts the estimate over.
  const unseen = generating && rate && silence > 0 ? Math.floor((silence / 1000) * rate) : 0;
  return (
    <span className="text-sm text-muted tabular-nums">
      {since !== undefined && formatElapsed(now - since)}
      {showsAll && status.counts && (
        <>
          {" · "}
          <span aria-hidden>↓</span> {unseen > 0 && "≈ "}
          {formatTokens(tokens + unseen)} tokens
        </>
      )}
      {showsAll && contextUsed !== null && contextLimit !== null && (
        <>
          {" · "}
          <span className={toneClasses[fractionTone(contextUsed / contextLimit)]}>
            context {formatTokens(contextUsed)} / {formatTokens(contextLimit)}
          </span>
        </>
      )}
    </span>
  );
}

/** When a value last became another one. */
function useChangedAt(value: number, now: number): number {
  // Until the value first changes, the answer is the time of the first render.
  const [last, setLast] = useState({ value, at: now });
  if (last.value === value) return last.at;
  // Set while rendering, not in an effect: React renders again at once and finds the values equal,
  // so it stops there.
  setLast({ value, at: now });
  return now;
}
