/*
 * Shows a spinner while the conversation loads, then the transcript in a scroll container. The
 * caller's scroll state drives that container: it gets the element and its scroll events, and
 * tells whether the end is in view.
 */
import type { ComponentProps, ReactNode } from "react";
import { QuoteSelection } from "../../conversation/quote-selection.tsx";
import { ScrollToBottomButton } from "../../conversation/scroll-to-bottom-button.tsx";
import type { SessionState } from "../../conversation/session-state.ts";
import { Transcript } from "../../conversation/turn/transcript.tsx";
import type { useStickToBottom } from "../../conversation/use-stick-to-bottom.ts";
import { Spinner } from "../../kit/spinner.tsx";

/**
 * Takes over the transcript's own props, so whatever isn't used here passes straight through to
 * it.
 */
export interface TranscriptColumnProps extends ComponentProps<typeof Transcript> {
  live: SessionState;
  scroll: ReturnType<typeof useStickToBottom>;
  /** Takes over selected text as a quote of the next message. */
  onQuote: (text: string) => void;
  /** Below the transcript, scrolling with it. */
  after?: ReactNode;
}

/** The scrolling part of a session's page. */
export function TranscriptColumn({ scroll, onQuote, after, ...props }: TranscriptColumnProps) {
  // Read from props and not destructured above, because the transcript needs live as well.
  const { live } = props;
  // Only loading is handled here; in other states the transcript renders. The scroll element
  // doesn't exist until then, so its ref is still empty during loading.
  if (live.status === "loading")
    return (
      <div className="grid min-h-0 flex-1 place-items-center">
        <Spinner size="md" label="Loading conversation" />
      </div>
    );
  // The quote control and the button sit outside the scroller, so they don't move with the text;
  // the relative parent is there to place them against. Without min-h-0 the flex child would grow
  // with its content instead of scrolling.
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <div
        ref={scroll.ref}
        onScroll={scroll.onScroll}
        className="min-h-0 flex-1 overflow-y-auto overflow-x-hidden"
      >
        <Transcript {...props} />
        {after}
      </div>
      <QuoteSelection container={scroll.ref} onReply={onQuote} />
      {!scroll.atBottom && (
        <ScrollToBottomButton
          working={live.session?.status === "running"}
          onClick={scroll.followSmooth}
        />
      )}
    </div>
  );
}
