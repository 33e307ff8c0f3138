/*
 * Runs an artifact in a sandboxed iframe and talks with it through messages. The page reports
 * "ready", gets one render message once its pictures are no longer pending, and answers with
 * "rendered" or "error", which sets the status shown here. Its state reports go on to onState,
 * marked by whether somebody had touched the page by then. A ref keeps this progress for one
 * generation of the frame; a new generation starts it over, and a frozen frame gives way to a
 * restart button.
 */
import type { ArtifactType } from "@velmora/protocol/workspaces";
import { ARTIFACT_STATE_MAX } from "@velmora/protocol/workspaces";
import { CircleAlert } from "lucide-react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { artifactRuntimeUrl } from "../../client/artifact-runtime-url.ts";
import type {
  ArtifactRenderMessage,
  ArtifactRuntimeMessage,
  SandboxTheme,
} from "../../client/sandbox-messages.ts";
import { Button } from "../../kit/button.tsx";
import { classNames } from "../../kit/class-names.ts";
import { Icon } from "../../kit/icon.tsx";
import type { ConversationImages } from "../markdown/image-refs.ts";
import { useEmbeddedImages } from "../markdown/use-embedded-images.ts";
import { useSandboxWatch } from "../sandbox/sandbox-watch.ts";
import { ArtifactSkeleton } from "./artifact-skeleton.tsx";

/** What a page reports so soon after it was drawn is its own doing. */
const ARTIFACT_TOUCH_GRACE_MS = 1500;

export interface ArtifactFrameProps {
  type: ArtifactType;
  content: string;
  theme: SandboxTheme;
  images: ConversationImages;
  /** With what was picked or entered, as JSON, and whether the page set it by itself. */
  onState?: (state: string, initial: boolean) => void;
}

type Status = "loading" | "rendered" | { readonly error: string };

/** Runs an artifact in a page that reaches nothing but this frame. */
export function ArtifactFrame({ type, content, theme, images, onState }: ArtifactFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const [status, setStatus] = useState<Status>("loading");
  const embedded = useEmbeddedImages(content, images);
  // A ref and not state, because the message handlers need the new value at once and none of it is
  // drawn. Once set, wasTouched stays true until another generation begins.
  const page = useRef({ isReady: false, wasSent: false, renderedAt: 0, wasTouched: false });
  const watched = useSandboxWatch(
    () => status === "loading" || document.activeElement === frame.current,
  );
  const { generation, frozen } = watched;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another frame begins from the start
  useEffect(() => {
    page.current = { isReady: false, wasSent: false, renderedAt: 0, wasTouched: false };
    setStatus("loading");
  }, [generation]);

  const send = useEffectEvent(() => {
    const { isReady, wasSent } = page.current;
    // Both "ready" and the last picture lead here, in either order; whichever comes second sends.
    // Once sent, further calls do nothing until the page reports "ready" again.
    if (!isReady || wasSent || embedded.pending) return;
    page.current.wasSent = true;
    const message: ArtifactRenderMessage = {
      type: "render",
      artifactType: type,
      content: embedded.content,
      theme,
    };
    // With allow-scripts alone the page has an opaque origin, which no target origin can name, so
    // "*" is needed for the message to arrive.
    frame.current?.contentWindow?.postMessage(message, "*");
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the last picture may be what it waited for
  useEffect(() => send(), [embedded.pending]);

  const receive = useEffectEvent(({ source, data }: MessageEvent<ArtifactRuntimeMessage>) => {
    // Messages from other frames reach this window too. Sandboxed frames all report the origin
    // "null", so the sender is told by its window instead.
    if (!frame.current || source !== frame.current.contentWindow) return;
    switch (data?.type) {
      case "ready":
        page.current.isReady = true;
        // A page that says "ready" again gets its content again; without this reset, wasSent would
        // leave it empty.
        page.current.wasSent = false;
        send();
        return;
      case "rendered":
        // Only the first report sets the time, so a page that renders repeatedly doesn't prolong
        // its grace period.
        page.current.renderedAt ||= Date.now();
        // An object is an error, and it stays: a "rendered" that follows must not hide it.
        setStatus((before) => (typeof before === "object" ? before : "rendered"));
        return;
      case "error": {
        const error = typeof data.message === "string" && data.message;
        setStatus({ error: error || "The artifact failed to render." });
        return;
      }
      case "velmora-state":
        stateReported(data.state);
    }
  });
  const stateReported = (state: unknown) => {
    const json = jsonOf(state);
    // JSON.stringify also gives undefined for undefined itself, so an empty report ends here, as
    // does one whose JSON is too long.
    if (!onState || !json || json.length > ARTIFACT_STATE_MAX) return;
    const { renderedAt } = page.current;
    // Rendered at 10000, a report at 11200 is 1200 ms old and still the page's own; one at 11600
    // is 1600 ms old and counts as touched. Before the first "rendered" the time is 0 and nothing
    // is late.
    const isLate = renderedAt > 0 && Date.now() - renderedAt > ARTIFACT_TOUCH_GRACE_MS;
    page.current.wasTouched ||= isLate || document.activeElement === frame.current;
    onState(json, !page.current.wasTouched);
  };
  useEffect(() => {
    const listener = (event: MessageEvent) => receive(event);
    // Clicks inside an iframe send no events to this document. The window losing focus while the
    // frame is the active element is the sign that somebody went into it.
    const leftForFrame = () => {
      if (document.activeElement === frame.current) page.current.wasTouched = true;
    };
    window.addEventListener("message", listener);
    window.addEventListener("blur", leftForFrame);
    return () => {
      window.removeEventListener("message", listener);
      window.removeEventListener("blur", leftForFrame);
    };
  }, []);

  // Leaving the iframe out of the tree unmounts it, which ends the page that hangs.
  if (frozen) {
    return (
      <div role="alert" className="m-auto flex flex-col items-center gap-3 p-6 text-center">
        This artifact stopped responding.
        <Button onClick={watched.restart}>Try again</Button>
      </div>
    );
  }
  const isLoading = status === "loading";
  return (
    <div className="relative size-full" aria-busy={isLoading}>
      <iframe
        key={generation}
        ref={frame}
        title="Artifact preview"
        sandbox="allow-scripts"
        src={artifactRuntimeUrl()}
        className={classNames("size-full border-0", isLoading && "invisible")}
      />
      {isLoading && (
        <div className="absolute inset-0">
          <ArtifactSkeleton />
        </div>
      )}
      {typeof status === "object" && (
        <p
          role="alert"
          className="absolute inset-x-3 top-3 flex items-center gap-2 rounded-md bg-danger-subtle px-3 py-2 text-danger-text wrap-anywhere"
        >
          <Icon icon={CircleAlert} />
          {status.error}
        </p>
      )}
    </div>
  );
}

/** Nothing for what can't be written as JSON. */
function jsonOf(state: unknown): string | undefined {
  // Messages can carry cycles and BigInt values, and JSON.stringify throws on both.
  try {
    return JSON.stringify(state);
  } catch {
    return undefined;
  }
}
