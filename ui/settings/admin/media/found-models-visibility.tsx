/*
 * Shows a switch per model for whether other accounts may see it. It keeps no state: choices come
 * in through a map and leave through onChange, so the parent has to record them for a switch to
 * move.
 */
import type { ImageModelInfo } from "@velmora/protocol/images";
import { Switch } from "../../../kit/switch.tsx";

interface FoundModelsVisibilityProps {
  models: readonly ImageModelInfo[];
  /** What was chosen here, by the model's ref. */
  hidden: ReadonlyMap<string, boolean>;
  /**
   * Takes the hidden state, the opposite of what the switch shows: turning a switch off calls it
   * with true.
   */
  onChange: (ref: string, hidden: boolean) => void;
}

/** Which of the models that a service has are for everybody. */
export function FoundModelsVisibility({ models, hidden, onChange }: FoundModelsVisibilityProps) {
  // A choice in the map outranks the model's own flag, even when that choice is false. A model
  // with hidden true and false in the map shows as on; without an entry it shows as off.
  return (
    <div className="flex flex-col gap-2">
      <p className="text-sm text-muted">
        Turn off a model to keep it from other accounts. Admins can still use it.
      </p>
      <ul className="max-h-48 overflow-y-auto rounded-lg border border-border px-3.5 py-1">
        {models.map(({ ref, displayName, hidden: isHidden }) => (
          <li key={ref} className="flex items-center gap-2 py-1.5">
            <span className="min-w-0 flex-1 truncate" title={displayName}>
              {displayName}
            </span>
            <Switch
              size="sm"
              aria-label={`Show ${displayName} to everyone`}
              checked={!(hidden.get(ref) ?? isHidden)}
              onCheckedChange={(shown) => onChange(ref, !shown)}
            />
          </li>
        ))}
      </ul>
    </div>
  );
}
