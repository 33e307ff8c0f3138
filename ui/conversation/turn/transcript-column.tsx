/*
 * Wraps the transcript in a scroller, with a spinner in its place while the session loads. The
 * scroll object from useStickToBottom links the parts: the scroller reports to it, the button and
 * sent area edits call its followSmooth, and a resize of the scroller consults it before moving.
 */
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent } from "react";
import { Spinner } from "../../kit/spinner.tsx";
import { AreaEditProvider } from "../media/area/area-edit-provider.tsx";
import { QuoteSelection } from "../quote-selection.tsx";
import { ScrollToBottomButton } from "../scroll-to-bottom-button.tsx";
import type { SessionState } from "../session-state.ts";
import type { useStickToBottom } from "../use-stick-to-bottom.ts";
import { Transcript } from "./transcript.tsx";

export interface TranscriptColumnProps extends ComponentProps<typeof Transcript> {
  live: SessionState;
  scroll: ReturnType<typeof useStickToBottom>;
  loadingLabel: string;
  /** Takes over selected text as a quote of the next message. */
  onQuote?: (text: string) => void;
  /** Below the transcript, scrolling with it. */
  after?: ReactNode;
}

/** The scrolling part of whatever shows an open conversation. */
export function TranscriptColumn(props: TranscriptColumnProps) {
  // live stays inside the rest object, because Transcript needs it as well.
  const { scroll, loadingLabel, onQuote, after, ...transcript } = props;
  const { live } = transcript;
  const isLoading = live.status === "loading";
  // An effect event reads the latest scroll.atBottom when the observer fires, so the observer
  // needn't be rebuilt whenever that value changes.
  const stayAtBottom = useEffectEvent(() => {
    // Somebody who has scrolled up to read keeps their place.
    if (scroll.atBottom) scroll.ref.current?.scrollTo({ top: scroll.ref.current.scrollHeight });
  });
  // What opens or closes beside the conversation makes it longer or shorter.
  useEffect(() => {
    const scroller = scroll.ref.current;
    // The scroller isn't mounted while loading, so the ref is empty then. isLoading is a
    // dependency so that the effect runs again once the scroller exists.
    if (isLoading || !scroller) return;
    const observer = new ResizeObserver(stayAtBottom);
    // Watches the scroller's own box; text that only lengthens the content inside it doesn't fire
    // this.
    observer.observe(scroller);
    return () => observer.disconnect();
  }, [isLoading, scroll.ref]);

  // This return has to stay below the hooks, which must run in the same order on each render.
  if (isLoading)
    return (
      <div className="grid min-h-0 flex-1 place-items-center">
        <Spinner size="md" label={loadingLabel} />
      </div>
    );
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <div
        ref={scroll.ref}
        onScroll={scroll.onScroll}
        className="min-h-0 flex-1 overflow-y-auto overflow-x-hidden"
      >
        <AreaEditProvider sessionId={transcript.sessionId} onSent={scroll.followSmooth}>
          <Transcript {...transcript} />
        </AreaEditProvider>
        {after}
      </div>
      {onQuote && <QuoteSelection container={scroll.ref} onReply={onQuote} />}
      {!scroll.atBottom && (
        <ScrollToBottomButton
          working={live.session?.status === "running"}
          onClick={scroll.followSmooth}
        />
      )}
    </div>
  );
}
