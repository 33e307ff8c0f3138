/*
 * Turns the state of the desktop app's update into at most one banner: progress while it
 * downloads, a restart button once it is downloaded, and a download button if it has to be fetched
 * by hand. The banner only reads the state; its buttons ask the desktop bridge to act, and the
 * next state brings the next banner.
 */
import { CircleCheck, Download } from "lucide-react";
import { desktopBridge } from "../../client/platform.ts";
import { useUpdateStatus } from "../../client/use-update-status.ts";
import { Button } from "../../kit/button.tsx";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { Banner } from "./banner.tsx";

/** How the desktop app's own update goes, as far as the person has something to do or to wait for. */
export function UpdateBanner() {
  const state = useUpdateStatus()?.state;
  // Undefined where there is no desktop bridge, hence the optional calls below.
  const updates = desktopBridge?.updates;
  if (state?.kind === "downloading") {
    // The version may not be known yet. The percentage runs to 100 and the bar takes a fraction,
    // so 40 is passed as 0.4 and read out as "40%".
    const text = state.version ? `Downloading Velmora ${state.version}` : "Downloading an update";
    return (
      <Banner icon={Download}>
        <p className="truncate">{text}</p>
        <ProgressBar
          value={state.percent / 100}
          aria-label={text}
          aria-valuetext={`${state.percent}%`}
          className="mt-1.5"
        />
      </Banner>
    );
  }
  if (state?.kind === "downloaded") {
    const restart = (
      <Button size="xs" variant="primary" onClick={() => void updates?.install()}>
        Restart
      </Button>
    );
    return (
      <Banner icon={CircleCheck} action={restart}>
        Update {state.version} is ready
      </Banner>
    );
  }
  // An available update that isn't `manual` shows nothing, as there is nothing to press.
  if (state?.kind === "available" && state.manual) {
    const download = (
      <Button size="xs" variant="primary" onClick={() => void updates?.download()}>
        Download
      </Button>
    );
    return (
      <Banner icon={Download} action={download}>
        Velmora {state.version} is available
      </Banner>
    );
  }
  return null;
}
