/*
 * Turns the state of dictation into at most one notice: progress while something is being
 * prepared, otherwise the current problem. Problems carry their own text and tone, and may name a
 * kind of help, which becomes a button beside the dismiss button. Dismissing clears the problem in
 * the engine rather than hiding it here.
 */
import { Mic, X } from "lucide-react";
import { useEffect, useEffectEvent } from "react";
import { desktopBridge } from "../../client/platform.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { Button } from "../../kit/button.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { Notice } from "../../kit/notice.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { openMicrophonePage } from "./allow-microphone.ts";
import type { ComposerDictation } from "./dictation-control.tsx";
import type { GettingReady } from "./dictation-engine.ts";
import type { DictationProblem } from "./dictation-problem.ts";

/** What dictation has to say, above the message box. */
export function DictationNotice({ dictation }: { dictation: ComposerDictation }) {
  const { gettingReady, problem, engine } = dictation;
  // Preparation goes first, so a problem that exists at the same time shows only after it is over.
  if (gettingReady) return <DictationGettingReadyNotice gettingReady={gettingReady} />;
  if (!problem) return null;
  return <DictationProblemNotice problem={problem} onClose={() => engine.clearProblem()} />;
}

const lineClass = "mb-2 py-1.5 text-sm";
/**
 * Decimal megabytes, rounded to whole ones: 147,400,000 bytes give 147.
 */
const megabytes = (bytes: number) => Math.round(bytes / 1_000_000);

function DictationGettingReadyNotice({ gettingReady }: { gettingReady: GettingReady }) {
  return (
    <Notice role="status" icon={<Spinner />} className={lineClass}>
      {gettingReadyText(gettingReady)}
    </Notice>
  );
}

function gettingReadyText({ kind, fraction, received = 0, total }: GettingReady): string {
  if (kind === "mac") {
    // A fraction of 0.426 reads as 43 %. Null means that the share is unknown and leaves the
    // number out, whereas 0 still shows as 0 %.
    const share = fraction === null ? "" : `: ${Math.round(fraction * 100)} %`;
    return `Getting the Mac’s speech recognition for this language ready${share}…`;
  }
  // Without a total, or with a total of 0, no size is given, since "of 0 MB" would tell nothing.
  const size = total ? ` (${megabytes(received)} of ${megabytes(total)} MB)` : "";
  return `Dictation is getting ready: downloading its speech model${size}. After that it works on its own.`;
}

const NEWS_MS = 6000;

interface DictationProblemNoticeProps {
  problem: DictationProblem;
  onClose: () => void;
}

function DictationProblemNotice({ problem, onClose }: DictationProblemNoticeProps) {
  const isNews = problem.tone === "info";
  // The parent passes a new `onClose` on each render. As an effect event it is called in its
  // latest form without being a dependency, so a render doesn't start the six seconds over.
  const close = useEffectEvent(onClose);
  useEffect(() => {
    // Only good news goes away by itself; a real problem stays until it is dismissed or replaced
    // by the state.
    if (!isNews) return;
    const timer = setTimeout(() => close(), NEWS_MS);
    return () => clearTimeout(timer);
  }, [isNews]);
  return (
    <Notice
      role={isNews ? "status" : "alert"}
      tone={isNews ? "success" : "danger"}
      {...(isNews && { icon: Mic })}
      className={lineClass}
      action={
        <span className="flex items-center gap-2">
          <ProblemHelp {...problem} />
          <IconButton size="xs" icon={X} label="Dismiss" onClick={onClose} />
        </span>
      }
    >
      {problem.message}
    </Notice>
  );
}

function ProblemHelp({ help, fix }: DictationProblem) {
  const openSettings = useOpenSettings();
  // Without the desktop bridge nothing could open the system's settings, so this kind of help
  // falls through to null below.
  if (help === "microphone-settings" && desktopBridge) {
    return (
      <Button size="xs" onClick={() => void desktopBridge?.microphone.openSettings()}>
        Open microphone settings
      </Button>
    );
  }
  if (help === "extension-microphone") {
    return (
      <Button size="xs" onClick={openMicrophonePage}>
        Allow the microphone
      </Button>
    );
  }
  if (help !== "settings" || !fix) return null;
  // The settings opener gets the page without its prefix: `settings/general` becomes `general`.
  const page = fix.replace(/^settings\//, "");
  return (
    <Button size="xs" onClick={() => openSettings(page, "dictation.source")}>
      Fix in Settings
    </Button>
  );
}
