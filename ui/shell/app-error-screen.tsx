/*
 * Fills the window with an alert when drawing a page failed, and shows the text of whatever was
 * thrown. From there a person can reload the whole window, have just the page drawn again through
 * `reset`, or copy diagnostics. The error is handed to the record of the last error as well, in an
 * effect, so drawing the screen stays free of side effects.
 */
import { APP } from "@velmora/protocol/app";
import { useEffect } from "react";
import { recordLastError } from "../client/last-error.ts";
import { Button } from "../kit/button.tsx";
import { CopyDiagnosticsButton } from "../kit/copy-diagnostics-button.tsx";

interface Props {
  /**
   * JavaScript can throw any value, so `message` is read only from a real Error and the rest goes
   * through `String`: a thrown "offline" shows as offline.
   */
  readonly error: unknown;
  /** Draws the page again. */
  readonly reset: () => void;
}

/** Stands in place of a page that couldn't be drawn. */
export function AppErrorScreen({ error, reset }: Props) {
  // Runs after the screen is drawn, and again only for a different error.
  useEffect(() => recordLastError(error), [error]);
  return (
    <main
      role="alert"
      className="app-drag grid min-h-dvh place-content-center justify-items-center gap-4 p-6 text-center"
    >
      <h1 className="font-chat text-[1.5rem] leading-8">{APP.name} ran into a problem</h1>
      <p className="max-w-md text-md text-secondary">
        Reloading usually fixes it. If it keeps happening, Copy diagnostics puts what helps to find
        out why on your clipboard, for you to paste into a report. {APP.name} sends nothing by
        itself.
      </p>
      <pre className="app-no-drag vm-code-text max-h-40 max-w-[min(36rem,calc(100vw-48px))] overflow-auto rounded-md bg-code-background px-3 py-2 text-start wrap-anywhere whitespace-pre-wrap select-text">
        {error instanceof Error ? error.message : String(error)}
      </pre>
      <div className="app-no-drag flex flex-wrap justify-center gap-2">
        <Button variant="primary" onClick={() => location.reload()}>
          Reload
        </Button>
        <Button onClick={reset}>Try again</Button>
        <CopyDiagnosticsButton />
      </div>
    </main>
  );
}
