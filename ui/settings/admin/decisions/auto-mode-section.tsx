/*
 * Lets an admin choose how far the decision model takes part in Auto mode, and shows beneath it
 * how the model has done so far. The choice is a server setting, while the comparison comes with
 * the status. The two meet in the card for approving, which carries a warning when the comparison
 * speaks against it.
 */
import type { DecisionAutoMode, DecisionStatus } from "@velmora/protocol/decisions";
import { pluralCount } from "../../../client/plural-count.ts";
import { RadioCards } from "../../../kit/radio-cards.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { SettingsSection } from "../../settings-section.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import { AutoModeComparison } from "./auto-mode-comparison.tsx";

/**
 * The cards appear in this order. `as const` keeps each value a literal, so that it fits
 * `DecisionAutoMode` instead of widening to string.
 */
const modes = [
  {
    value: "off",
    label: "Off",
    description: "Auto mode’s reviewer looks at every action on its own, as before.",
  },
  {
    value: "compare",
    label: "Compare with the reviewer",
    description:
      "The decision model looks at each action Auto mode reviews, side by side with the reviewer. Nothing changes: this measures how it would do.",
  },
  {
    value: "approve",
    label: "Approve what it is sure of",
    description:
      "Actions it is sure are fine run at once, without the reviewer. Anything else still goes to the reviewer. Dangerous commands, anything outside the folder and connectors keep asking as before.",
  },
] as const;

/** What the decision model does with the actions that Auto mode looks at. */
export function AutoModeSection({ status }: { status: DecisionStatus | undefined }) {
  const setting = useServerSetting<DecisionAutoMode>(["decisions", "autoMode"]);
  // Unset means comparing, so figures are shown before anyone has made a choice here.
  const mode = setting.value ?? "compare";
  const comparison = status?.comparison;
  // Counts just while comparing, as the warning is meant for someone about to switch to approving.
  // With 3 wrongly allowed actions in "compare" it is 3; in "off" or "approve", or without a
  // comparison, it is 0 and the cards stay as they are.
  const wrong = mode === "compare" ? (comparison?.wronglyAllowed ?? 0) : 0;
  // Copies the one card it changes: `modes` is shared by all renders, and writing the warning into
  // it would keep it there.
  const cards = modes.map((card) =>
    card.value === "approve" && wrong > 0
      ? { ...card, description: <Warned text={card.description} wrong={wrong} /> }
      : card,
  );
  return (
    <SettingsSection title="Auto mode">
      <SettingRow
        id="decisions.autoMode"
        setting={setting}
        stacked
        detail={
          status &&
          !status.source && (
            <p className="mt-1 text-sm text-secondary">
              Nothing checks yet: it starts once there is a decision model.
            </p>
          )
        }
      >
        {(label) => (
          <RadioCards<DecisionAutoMode>
            {...label}
            cards={cards}
            value={mode}
            onValueChange={setting.set}
          />
        )}
      </SettingRow>
      {comparison && mode !== "off" && (
        <AutoModeComparison comparison={comparison} approving={mode === "approve"} />
      )}
    </SettingsSection>
  );
}

/**
 * Keeps the card's own description and puts the warning on a line of its own below. It is called
 * with a count above 0.
 */
function Warned({ text, wrong }: { text: string; wrong: number }) {
  return (
    <>
      {text}
      <span className="mt-1 block text-warning-text">
        {`In the comparison so far it would have let through ${pluralCount(wrong, "action")} the reviewer stopped.`}
      </span>
    </>
  );
}
