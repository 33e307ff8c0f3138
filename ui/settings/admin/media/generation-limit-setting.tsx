/*
 * Shows one generation limit as a text field that saves what is typed. The text goes through the
 * debounced hook to the limit's own `parse`, and then it is set, clears the stored value, or is
 * refused. Refused text is kept in local state, so the field can show it beside the limit's
 * `problem` message while the stored value stays as it was.
 */
import { useState } from "react";
import { TextInput } from "../../../kit/text-input.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { useDebouncedText } from "../../use-debounced-text.ts";
import { useServerSetting } from "../../use-server-setting.ts";
import type { GenerationLimit } from "./generation-limits.ts";

/** How much one reply, or one person in a day, may have made. */
export function GenerationLimitSetting({ limit }: { limit: GenerationLimit }) {
  const { field, unit, parse, problem, unset } = limit;
  const setting = useServerSetting<number>(["imageGeneration", field]);
  /** Stays in the field, so that it can be set right. */
  const [refused, setRefused] = useState<string | null>(null);
  const stored = String(setting.value ?? "");
  const text = useDebouncedText({
    value: stored,
    set: async (typed) => {
      const next = typed.trim();
      const value = parse(next);
      // Empty text is kept only if the limit has an `unset` wording; otherwise emptying the field
      // is refused. With a count up to 100, "101" gives undefined while `next` has text, so it is
      // refused too.
      const isKept = value !== undefined || (!next && unset !== undefined);
      setRefused(isKept ? null : typed);
      if (!isKept) return false;
      return value === undefined ? setting.clear() : setting.set(value);
    },
  });
  return (
    <SettingRow
      id={`imageGeneration.${field}`}
      setting={setting}
      error={refused === null ? setting.error : problem}
    >
      {(label) => (
        <span className="flex items-center gap-2">
          <TextInput
            {...label}
            {...text}
            inputMode="decimal"
            placeholder={unset}
            invalid={refused !== null}
            value={refused !== null && text.value === stored ? refused : text.value}
            onChange={(event) => {
              // Typing again ends the refusal, so the error goes away and the field follows the
              // hook's text once more.
              setRefused(null);
              text.onChange(event);
            }}
            className="w-24 text-right tabular-nums"
          />
          <span className="w-12 text-sm text-muted">{unit}</span>
        </span>
      )}
    </SettingRow>
  );
}
