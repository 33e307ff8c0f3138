/*
 * Maps each kind of update state to a sentence, the action on offer and whether that action is
 * under way. The switch has no default, so under strict type checks a new kind without a case here
 * fails to compile.
 */
import type { UpdateStatus } from "@velmora/protocol/desktop-updates";
import { formatRelativeTime } from "../../client/time-format.ts";

export type UpdateAction = "check" | "download" | "install" | "releases";

/** What to say of the app's updates, and the one step that is possible now. */
export function updateStateText({ state, automatic, checkedAt }: UpdateStatus): {
  text?: string;
  action?: UpdateAction;
  running?: boolean;
} {
  switch (state.kind) {
    case "idle":
      // A recorded check comes before the two texts below, which therefore show only while no
      // check time is known.
      if (checkedAt)
        return { text: `Up to date. Checked ${formatRelativeTime(checkedAt)}.`, action: "check" };
      return {
        text: automatic
          ? "Velmora checks when it starts and every 5 minutes."
          : "Automatic checks are off. Check now looks for a new version.",
        action: "check",
      };
    case "checking":
      return { text: "Checking for updates…", action: "check", running: true };
    case "available":
      // A manual update waits for the person, so Download is offered. Otherwise the download goes
      // on by itself, and the missing action hides the button.
      return state.manual
        ? { text: `Velmora ${state.version} is available.`, action: "download" }
        : { text: `Velmora ${state.version} is available. Downloading…` };
    case "downloading": {
      // The version may be missing here. With version 2.1.0 at 40 percent the text is "Downloading
      // Velmora 2.1.0… 40%".
      const what = state.version ? `Downloading Velmora ${state.version}…` : "Downloading…";
      return { text: `${what} ${state.percent}%` };
    }
    case "downloaded":
      return {
        text: `Velmora ${state.version} is ready. It installs when you quit Velmora, or restart now.`,
        action: "install",
      };
    case "saved":
      return {
        text: `Velmora ${state.version} is in your Downloads folder. Open the downloaded file and drag Velmora to Applications to update.`,
        action: "check",
      };
    case "unsupported":
      return { text: state.reason, action: "releases" };
    // Has no text because the updates row shows the state's own message as its error; the action
    // lets the person try again.
    case "error":
      return { action: "check" };
  }
}
