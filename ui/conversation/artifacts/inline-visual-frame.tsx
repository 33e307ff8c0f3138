/*
 * Draws a visual from a tool call in a sandboxed iframe, from the first piece of HTML to the
 * finished page. Once the page reports "inline:ready", the current HTML is sent at a steady
 * interval until the result is there and its pictures are embedded, then a last time as final. The
 * page sends back its height, errors and exports. A restart clears the error and the ready state,
 * so the same path runs again for the next frame.
 */
import { unescapeTags } from "@velmora/protocol/tags";
import { Download, Maximize2, Minimize2, RotateCcw } from "lucide-react";
import { memo, useEffect, useEffectEvent, useRef, useState } from "react";
import { downloadText } from "../../client/download-text.ts";
import type {
  InlineVisualHostMessage,
  InlineVisualPageMessage,
} from "../../client/sandbox-messages.ts";
import { useDocumentTheme } from "../../client/use-document-theme.ts";
import { useReducedMotion } from "../../client/use-reduced-motion.ts";
import { Button } from "../../kit/button.tsx";
import { classNames } from "../../kit/class-names.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import { Skeleton } from "../../kit/skeleton.tsx";
import type { InlineVisualProps } from "../cards/turn-cards.ts";
import { useImageRefs } from "../markdown/image-refs-provider.tsx";
import { useEmbeddedImages } from "../markdown/use-embedded-images.ts";
import { useSandboxWatch, visualPageUrl } from "../sandbox/sandbox-watch.ts";
import { readTopLevelJsonString } from "../steps/read-top-level-json-string.ts";
import { asRecord } from "../steps/tool-call-input.ts";

const renderEveryMs = 120;
const longestExport = 8_200_000;

/** A visual within an answer. It grows while the model writes it, and runs once it is finished. */
export const InlineVisualFrame = memo(function InlineVisualFrame(props: InlineVisualProps) {
  const { call, result, inputText = "", running } = props;
  const input = asRecord(call.input);
  // The parsed input goes first; until it has the field, the value is read from the JSON text
  // received so far, which is how unfinished HTML gets here.
  const field = (name: string) =>
    typeof input[name] === "string" ? input[name] : readTopLevelJsonString(inputText, name);
  const embedded = useEmbeddedImages(unescapeTags(field("html") ?? ""), useImageRefs());
  const title = field("title") ?? "Interactive visual";
  // Pictures still pending hold this back even after the result has come, so the page isn't told
  // it is final while its HTML can still change.
  const final = result !== undefined && !result.isError && !embedded.pending;
  // No result counts as failure only once the call has stopped running; before that the visual is
  // merely unfinished.
  const failed = result?.isError === true || (!result && !running);

  const section = useRef<HTMLElement>(null);
  const frame = useRef<HTMLIFrameElement>(null);
  const isExporting = useRef(false);
  const [isReady, setIsReady] = useState(false);
  const [height, setHeight] = useState(240);
  const [error, setError] = useState<string | null>(null);
  const [isFullscreen, setIsFullscreen] = useState(false);
  const watched = useSandboxWatch(() => document.activeElement === frame.current);
  const { generation, frozen } = watched;

  const theme = useDocumentTheme();
  const reducedMotion = useReducedMotion();
  const post = (message: InlineVisualHostMessage) =>
    frame.current?.contentWindow?.postMessage(message, "*");
  // As an effect event this reads the latest HTML on each call, so the interval below needn't be
  // restarted for every piece that arrives.
  const render = useEffectEvent(() =>
    post({ type: "inline:render", html: embedded.content, final, theme, reducedMotion }),
  );

  const receive = useEffectEvent(({ source, data }: MessageEvent<InlineVisualPageMessage>) => {
    // Other frames post to this window too; only the page of this visual is heard.
    if (!frame.current || source !== frame.current.contentWindow) return;
    if (typeof data !== "object" || data === null) return;
    if (data.type === "inline:ready") {
      setIsReady(true);
      // Sent here as well as from the effect below: if the page loads again while isReady is
      // already true, that effect doesn't run and this is what fills the page.
      render();
    } else if (data.type === "inline:height" && Number.isFinite(data.height)) {
      // Rounded up so that the last line isn't cut, then held within bounds: 20.3 becomes 64,
      // 431.2 becomes 432 and 5000 becomes 1200.
      setHeight(Math.min(1200, Math.max(64, Math.ceil(data.height))));
    } else if (data.type === "inline:error") {
      const { message } = data;
      setError(
        typeof message === "string" ? message.slice(0, 300) : "The visual could not render.",
      );
    } else if (data.type === "inline:export" && typeof data.html === "string") {
      // A download needs a press of the button first. The flag is cleared before saving, so one
      // press saves one file, and a page that sends an export unasked saves none.
      if (!isExporting.current || data.html.length > longestExport) return;
      isExporting.current = false;
      downloadText(visualFileName(title), data.html);
    }
  });
  useEffect(() => {
    const listener = (event: MessageEvent) => receive(event);
    // Fullscreen can also be left with Esc, so the state follows the document's event and not the
    // button. The null check matters because without it a missing section would equal a missing
    // fullscreen element.
    const fullscreenChanged = () =>
      setIsFullscreen(document.fullscreenElement === section.current && section.current !== null);
    window.addEventListener("message", listener);
    document.addEventListener("fullscreenchange", fullscreenChanged);
    return () => {
      window.removeEventListener("message", listener);
      document.removeEventListener("fullscreenchange", fullscreenChanged);
    };
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them changes what the page shows
  useEffect(() => {
    if (!isReady) return;
    render();
    // A final page has just been sent and needs no timer. Until then the HTML goes out every 120
    // ms, however many pieces arrive in between.
    if (final) return;
    const timer = setInterval(() => render(), renderEveryMs);
    return () => clearInterval(timer);
  }, [isReady, final, theme, reducedMotion]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another frame has to be told anew
  useEffect(() => {
    if (!section.current) return;
    // An observer reports once as soon as it starts, so running this again when isReady changes
    // tells a freshly loaded page whether it is in view. The margin counts it as visible from 200
    // pixels away.
    const observer = new IntersectionObserver(
      (entries) =>
        post({ type: "inline:visibility", visible: entries.at(-1)?.isIntersecting ?? false }),
      { rootMargin: "200px" },
    );
    observer.observe(section.current);
    return () => observer.disconnect();
  }, [generation, isReady]);

  const restart = () => {
    setError(null);
    // Has to go back to false, or the next "inline:ready" would change nothing and the effects
    // that depend on it wouldn't run again. It also brings the skeleton back.
    setIsReady(false);
    watched.restart();
  };
  const toggleFullscreen = () => {
    // The section goes fullscreen and not the iframe, so the buttons and any error message stay
    // visible with it.
    const change = isFullscreen ? document.exitFullscreen() : section.current?.requestFullscreen();
    // Browsers may refuse it; the visual stays where it is.
    change?.catch(() => {});
  };

  // The first match wins. A failed call is the one case without a "Try again" button, since a new
  // frame wouldn't complete its HTML.
  const problem = failed
    ? "The visual was not completed."
    : frozen
      ? "The visual stopped responding."
      : error;
  return (
    <section
      ref={section}
      aria-label={title}
      className={classNames(
        "group/visual relative",
        isFullscreen && "flex flex-col bg-background p-6",
      )}
    >
      <p className="sr-only">{field("description") ?? title}</p>
      {!failed && !frozen && (
        <iframe
          key={generation}
          ref={frame}
          title={title}
          sandbox="allow-scripts"
          src={visualPageUrl()}
          style={isFullscreen ? undefined : { height }}
          className={classNames("w-full border-0", isFullscreen && "flex-1")}
        />
      )}
      {!isReady && !failed && !frozen && (
        <div
          role="img"
          aria-label="Building interactive visual"
          className="absolute inset-0 flex flex-col gap-3"
        >
          <Skeleton className="h-4 w-1/3" />
          <Skeleton className="h-32 w-full" />
        </div>
      )}
      {problem && (
        <p role="alert" className="mt-2 flex items-center gap-3 font-ui text-base text-danger-text">
          <span className="min-w-0 flex-1 wrap-anywhere">{problem}</span>
          {!failed && (
            <Button size="sm" onClick={restart}>
              Try again
            </Button>
          )}
        </p>
      )}
      {final && (
        <div className="absolute top-1 right-1 flex gap-0.5 rounded-md bg-surface-popover opacity-0 shadow-popover transition-opacity group-focus-within/visual:opacity-100 group-hover/visual:opacity-100 narrow:opacity-100">
          <IconButton size="xs" icon={RotateCcw} label="Reset visual" onClick={restart} />
          <IconButton
            size="xs"
            icon={Download}
            label="Download as HTML"
            onClick={() => {
              // Set before the request goes out; the HTML comes back later as a message, and
              // receive drops it unless this is true.
              isExporting.current = true;
              post({ type: "inline:export" });
            }}
          />
          <IconButton
            size="xs"
            icon={isFullscreen ? Minimize2 : Maximize2}
            label={isFullscreen ? "Exit fullscreen" : "Expand visual"}
            onClick={toggleFullscreen}
          />
        </div>
      )}
    </section>
  );
});

/**
 * Each run of other characters becomes one dash: "Q3 sales: EU/US" gives "Q3-sales-EU-US.html".
 * Letters beyond ASCII are replaced too, and an empty title gives "visual.html".
 */
const visualFileName = (title: string) =>
  `${title.replace(/[^\w-]+/g, "-").slice(0, 80) || "visual"}.html`;
