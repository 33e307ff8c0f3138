/*
 * Draws the settings page for decision models from two sources: the stored switch and the status
 * that the server reports. The switch decides whether the other sections are mounted at all. The
 * status feeds the choice of model and the Auto mode section, and tells whether there is anything
 * to try.
 */
import { useDecisionsStatus } from "../../client/decision-queries.ts";
import { describeError } from "../../client/describe-error.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { DecideDialog } from "../decide/decide-dialog.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { SwitchSetting } from "../switch-setting.tsx";
import { useServerSetting } from "../use-server-setting.ts";
import { AutoModeSection } from "./decisions/auto-mode-section.tsx";
import { DecisionServicesSection } from "./decisions/decision-services-section.tsx";
import { DecisionSourceSetting } from "./decisions/decision-source-setting.tsx";

/** The small models that answer set questions, and what they are used for. */
export function DecisionModelsSettings() {
  const enabled = useServerSetting<boolean>(["decisions", "enabled"]);
  // The error is drawn only while there is no status, so a status already at hand stays on the
  // page even if an error comes with it.
  const { data: status, error } = useDecisionsStatus();
  const { show, open, onOpenChange } = useDialogState();
  // Unset counts as on: undefined and true both show the sections, and just an explicit false
  // hides them.
  const isOn = enabled.value !== false;
  // One offered model is enough, even when none is in use: with `source` missing and two entries
  // in `sources` the button works. Before the status arrives both are undefined and it is
  // disabled.
  const canTry = Boolean(status?.source || status?.sources.length);
  return (
    <>
      <SettingsSection
        title="Decision models"
        description="Models that don’t write. They read a text and answer set questions about it, yes or no, one of a few options or a level on a scale, with how likely each answer is."
        action={
          isOn && (
            <Button size="sm" disabled={!canTry} onClick={show}>
              Try it
            </Button>
          )
        }
      >
        <SwitchSetting id="decisions.enabled" setting={enabled} unset />
        {isOn && status && <DecisionSourceSetting status={status} />}
        {isOn && !status && error && (
          <p role="alert" className="text-sm text-danger-text">
            {describeError(error).message}
          </p>
        )}
      </SettingsSection>
      {isOn && (
        <>
          <DecisionServicesSection />
          <AutoModeSection status={status} />
          <DecisionUsesSection />
        </>
      )}
      <DecideDialog open={open} onOpenChange={onOpenChange} />
    </>
  );
}

/**
 * Mounted while decision models are on, so its settings are read just then. The hooks sit inside
 * the JSX, which is fine as long as both are called at each render; putting one of the switches
 * behind a condition would break React's order of hooks.
 */
function DecisionUsesSection() {
  return (
    <SettingsSection title="What else uses it">
      <SwitchSetting
        id="decisions.tool"
        setting={useServerSetting<boolean>(["decisions", "tool"])}
        unset
      />
      <SwitchSetting
        id="decisions.helpers"
        setting={useServerSetting<boolean>(["decisions", "helpers"])}
        unset
      />
    </SettingsSection>
  );
}
