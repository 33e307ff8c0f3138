/*
 * Edits one limit of one person: a choice between following everyone, an own amount and no limit,
 * with a text box only for the own amount. It holds no state, so each change goes to onChange as a
 * whole new entry and comes back through the entry prop.
 */
import { LIMIT_INFO, type LimitKey, type LimitsSettings } from "@velmora/protocol/limits";
import { Select } from "../../kit/select.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import type { LimitChoice, LimitEntry } from "./limit-form.ts";
import { inheritedLimitText } from "./limit-texts.ts";

const choices = [
  { value: "inherit", label: "Like everyone" },
  { value: "custom", label: "Own limit" },
  { value: "off", label: "No limit" },
] as const;

interface OwnLimitFieldProps {
  limit: LimitKey;
  /** Whose limit it is. */
  name: string;
  /**
   * Needed only to tell, beside the choice "Like everyone", what that comes to.
   */
  system: LimitsSettings;
  /**
   * The amount stays the text as typed. A change of choice spreads the old entry, so "500k" is
   * back in the box after going from "Own limit" to "No limit" and back.
   */
  entry: LimitEntry;
  /**
   * Decided by the parent. It marks the box and shows the message below, and nothing here checks
   * the amount.
   */
  invalid: boolean;
  onChange: (entry: LimitEntry) => void;
}

export function OwnLimitField({
  limit,
  name,
  system,
  entry,
  invalid,
  onChange,
}: OwnLimitFieldProps) {
  const { label } = LIMIT_INFO[limit];
  return (
    <div>
      <p className="mb-1.5 font-medium">{label}</p>
      <div className="flex items-center gap-2.5">
        <Select<LimitChoice>
          variant="field"
          aria-label={`${label} for ${name}`}
          options={choices}
          value={entry.choice}
          onValueChange={(choice) => onChange({ ...entry, choice })}
          className="w-36 shrink-0"
        />
        {entry.choice === "custom" && (
          <TextInput
            aria-label={`${label} amount`}
            inputMode="decimal"
            invalid={invalid}
            value={entry.amount}
            onChange={(event) => onChange({ ...entry, amount: event.target.value })}
            className="w-32 text-right tabular-nums"
          />
        )}
        {entry.choice === "inherit" && (
          <span className="text-muted">{inheritedLimitText(limit, system)}</span>
        )}
      </div>
      {invalid && (
        <p role="alert" className="mt-1 text-sm text-danger-text">
          Enter a positive number, like 500k for tokens or 5 for dollars.
        </p>
      )}
    </div>
  );
}
