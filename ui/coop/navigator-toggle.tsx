/*
 * Switch that makes this person the navigator, the one whose model reviews edits. There is one
 * navigator at a time, read from the session's shared settings: if it is somebody else, the switch
 * is locked and names them, and the host gets a button to clear the setting. Nothing is kept here,
 * so the switch moves only when the coop state does.
 */
import { toastError } from "../client/toast-error.ts";
import { coopActions } from "../conversation/coop/coop-actions.ts";
import { possessive } from "../conversation/coop/coop-texts.ts";
import type { CoopView } from "../conversation/coop/coop-view.ts";
import { reportCoopError } from "../conversation/coop/report-coop-error.ts";
import { TextButton } from "../kit/text-button.tsx";
import { CoopSwitchRow } from "./coop-switch-row.tsx";

/** Lets this person's own model review the edits of the others' turns. */
export function NavigatorToggle({ sessionId, coop }: { sessionId: string; coop: CoopView }) {
  // Null both before the state is there and when nobody navigates; the switch is off and usable in
  // either case.
  const navigator = coop.state?.settings.navigator ?? null;
  // Set only when somebody else navigates. With navigator "a" and me "b" it is a's name, and the
  // switch is off and disabled; with me "a" it is null, and the switch is on.
  const other = navigator !== null && navigator !== coop.me ? coop.person(navigator).name : null;
  const { navigate, settings } = coopActions(sessionId);
  return (
    <CoopSwitchRow
      label="Review edits with my model (navigator)"
      description={
        other === null
          ? "Your model looks over each edit in the others’ turns and notes what seems off. It counts as your use."
          : `${other} reviews the edits now.`
      }
      checked={navigator !== null && other === null}
      disabled={other !== null}
      onChange={(on) => navigate(on).catch((error) => reportCoopError(sessionId, error))}
    >
      {other !== null && coop.isHost && (
        <TextButton
          className="text-sm"
          onClick={() => settings({ navigator: null }).catch(toastError)}
        >
          Turn off {possessive(other)} reviews
        </TextButton>
      )}
    </CoopSwitchRow>
  );
}
