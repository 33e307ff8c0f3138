/*
 * Joins the model picker and the effort control and decides where each choice is stored. Model and
 * effort go to the parent through callbacks, and the model may also be remembered as a preference
 * for the current mode. The thinking switch goes to the session if there is one, otherwise to the
 * preferences.
 */
import type { Effort, ModelInfo } from "@velmora/protocol/models";
import type { Mode } from "@velmora/protocol/settings";
import { toast } from "sonner";
import { useOwnPrefs, useSetPref } from "../../client/prefs-queries.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { EffortControl } from "./effort-control.tsx";
import { ModelPicker } from "./model-picker.tsx";

export interface ModelEffortControlsProps {
  model: ModelInfo | undefined;
  mode: Mode;
  effort: Effort | null;
  onModelChange: (ref: string) => void;
  /**
   * May return a promise; `changeEffort` awaits it, so a rejection is caught as well as a direct
   * throw.
   */
  onEffortChange: (level: Effort) => unknown;
  sessionId?: string;
  /** The session's own switch. */
  thinking?: boolean | undefined;
  modelOpen?: boolean;
  onModelOpenChange?: (open: boolean) => void;
}

/** Which model answers, and how hard it works. */
export function ModelEffortControls(props: ModelEffortControlsProps) {
  const { model, mode, effort, onModelChange, onEffortChange, sessionId } = props;
  const { settings } = useSettings();
  const prefs = useOwnPrefs();
  const setPref = useSetPref();

  // Remembers the choice unless `rememberLast` is exactly false, so an unset preference counts as
  // on. Nothing is written before the preferences have loaded or when the same model is already
  // stored.
  const chooseModel = (ref: string | null) => {
    if (ref === null) return;
    onModelChange(ref);
    // Forgetting to remember it hurts nobody.
    if (prefs && prefs.models.rememberLast !== false && prefs.models[mode] !== ref)
      setPref.mutate({ path: ["models", mode], value: ref });
  };
  const changeEffort = async (level: Effort) => {
    try {
      await onEffortChange(level);
    } catch (error) {
      toast.error("Couldn’t change effort");
      // Thrown again after the toast, so that the effort control learns that the change failed
      // too.
      throw error;
    }
  };
  const changeThinking = (thinking: boolean) => {
    // Before there is a session, the switch sets the user's own default.
    if (sessionId === undefined) return setPref.mutate({ path: ["thinking"], value: thinking });
    rpcClient
      .call("sessions.update", { id: sessionId, thinking })
      .catch(() => toast.error("Couldn’t change thinking"));
  };

  return (
    <>
      <ModelPicker
        value={model?.ref ?? null}
        label={model?.displayName ?? "Choose a model"}
        onChange={chooseModel}
        {...(props.modelOpen !== undefined && { open: props.modelOpen })}
        {...(props.onModelOpenChange && { onOpenChange: props.onModelOpenChange })}
      />
      <EffortControl
        model={model}
        mode={mode}
        effort={effort}
        onChange={changeEffort}
        ultracode={settings?.ultracode?.enabled !== false}
        thinking={props.thinking ?? prefs?.thinking ?? true}
        onThinkingChange={changeThinking}
      />
    </>
  );
}
