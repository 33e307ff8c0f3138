import type { SessionSummary } from "@velmora/protocol/domain";
import type { ReactNode } from "react";
import { useNearView } from "../client/use-near-view.ts";

/** Enough to fill a window, few enough to be drawn within a frame. */
const BLOCK = 20;
/** How far beyond the window's edges rows are ready, in pixels. */
const MARGIN = 500;

export interface SessionRowsProps {
  sessions: readonly SessionSummary[];
  /** Draws one. */
  children: (session: SessionSummary) => ReactNode;
}

/** The rows of a section. Those far from what is in view only keep their place. */
export function SessionRows({ sessions, children }: SessionRowsProps) {
  const blocks = Math.ceil(sessions.length / BLOCK);
  return Array.from({ length: blocks }, (_, index) => {
    const held = sessions.slice(index * BLOCK, (index + 1) * BLOCK);
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a block is a place in the list, whatever stands there.
      <Block key={index} rows={held.length}>
        {() => held.map(children)}
      </Block>
    );
  });
}

function Block({ rows, children }: { rows: number; children: () => ReactNode }) {
  const { ref, isNear } = useNearView(MARGIN);
  return (
    <div ref={ref} style={{ minHeight: `${rows * 2}rem` }}>
      {isNear && children()}
    </div>
  );
}
