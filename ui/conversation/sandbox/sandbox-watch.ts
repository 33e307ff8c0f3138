import { useEffect, useRef, useState } from "react";
import { artifactRuntimeUrl } from "../../client/artifact-runtime-url.ts";
import { SANDBOX_PING, SANDBOX_PONG } from "../../client/sandbox-messages.ts";

const pingEveryMs = 2000;
/** Heavy pages are silent for a while; one that loops is for good. */
const silentAfterMs = 8000;

interface WatchedFrame {
  /** It began something that it hasn't finished, or the person is using it. */
  readonly isSuspect: () => boolean;
  /** Its process was frozen: all frames are made anew, but for those that froze it. */
  readonly onFrozen: (isCulprit: boolean) => void;
}

/**
 * All sandboxed pages share one process. One that loops for ever freezes the others with it, even after
 * it is gone, until every one of them is made anew. A small page of our own tells whether they answer.
 */
class SandboxWatch {
  readonly #frames = new Set<WatchedFrame>();
  #stop: (() => void) | null = null;

  add(frame: WatchedFrame): () => void {
    this.#frames.add(frame);
    this.#stop ??= this.#listen();
    return () => {
      this.#frames.delete(frame);
      if (this.#frames.size) return;
      this.#stop?.();
      this.#stop = null;
    };
  }

  #listen(): () => void {
    const listener = document.createElement("iframe");
    listener.sandbox.add("allow-scripts");
    listener.hidden = true;
    listener.src = visualPageUrl();
    document.body.append(listener);

    let heardAt: number | null = null;
    let askedAt = 0;
    const hear = ({ source, data }: MessageEvent) => {
      if (source !== listener.contentWindow) return;
      if (data?.type === SANDBOX_PONG || data?.type === "inline:ready") heardAt = Date.now();
    };
    const ask = () => {
      const now = Date.now();
      // A window that slept was silent itself.
      const wasAsleep = now - askedAt > 2 * pingEveryMs;
      if (wasAsleep || document.hidden) heardAt &&= now;
      else if (heardAt !== null && now - heardAt > silentAfterMs) return this.#frozen();
      askedAt = now;
      listener.contentWindow?.postMessage({ type: SANDBOX_PING }, "*");
    };
    window.addEventListener("message", hear);
    const timer = setInterval(ask, pingEveryMs);
    return () => {
      clearInterval(timer);
      window.removeEventListener("message", hear);
      listener.remove();
    };
  }

  #frozen(): void {
    const frames = [...this.#frames];
    const suspects = frames.filter((frame) => frame.isSuspect());
    this.#stop?.();
    this.#stop = null;
    for (const frame of frames) frame.onFrozen(!suspects.length || suspects.includes(frame));
    // The old process ends only once none of its pages is left.
    setTimeout(() => {
      if (this.#frames.size) this.#stop ??= this.#listen();
    }, 500);
  }
}

const watch = new SandboxWatch();

export const visualPageUrl = () => new URL("../inline-visual.html", artifactRuntimeUrl()).href;

/**
 * Keeps a sandboxed frame alive among the others. Give the frame `generation` as its key, and show it only
 * while it isn't `frozen`.
 */
export function useSandboxWatch(isSuspect: () => boolean) {
  const [state, setState] = useState({ generation: 0, frozen: false });
  const latest = useRef(isSuspect);
  latest.current = isSuspect;
  useEffect(
    () =>
      watch.add({
        isSuspect: () => latest.current(),
        onFrozen: (frozen) =>
          setState(({ generation }) => ({ generation: generation + 1, frozen })),
      }),
    [],
  );
  const restart = () =>
    setState(({ generation }) => ({ generation: generation + 1, frozen: false }));
  return { ...state, restart };
}
