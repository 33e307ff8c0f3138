/*
 * Shows the section where the limits for everyone are set, with one field for each key in
 * `LIMIT_KEYS`. Typed text passes through `useDebouncedText` to `save`, which parses it and then
 * stores the amount, clears the setting or refuses the text. After a write, the queries under
 * `queryKeys.limits` are invalidated so that views of the limits load again. Each field keeps its
 * own refusal, so a wrong amount in one leaves the others alone.
 */
import { LIMIT_INFO, LIMIT_KEYS, type LimitKey } from "@velmora/protocol/limits";
import { useState } from "react";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { TextInput } from "../../kit/text-input.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { useDebouncedText } from "../use-debounced-text.ts";
import { useServerSetting } from "../use-server-setting.ts";
import { parseLimitAmount } from "./parse-limit-amount.ts";

export function LimitsForEveryone() {
  return (
    <SettingsSection
      title="Limits for everyone"
      description="Off until you set one. They apply to each person separately, to all their conversations together. A person who reaches one is told which, when it resets and to ask an admin."
    >
      {LIMIT_KEYS.map((key) => (
        <LimitField key={key} limit={key} />
      ))}
    </SettingsSection>
  );
}

/**
 * Keyed by unit rather than by limit, so the daily and the 30-day limit of a kind share one word
 * and one hint.
 */
const units = {
  tokens: {
    word: "tokens",
    hint: "Enter a whole number like 500000, or 500k or 2M. Leave it empty for no limit.",
  },
  usd: {
    word: "dollars",
    hint: "Enter dollars like 5 or 0.50, or leave it empty for no limit.",
  },
  requests: {
    word: "requests",
    hint: "Enter a whole number, or leave it empty for no limit.",
  },
};

function LimitField({ limit }: { limit: LimitKey }) {
  const setting = useServerSetting<number>(["limits", limit]);
  // Kept apart from `setting.error`, because a refused text is never sent and so has no error from
  // the setting itself.
  const [isRefused, setIsRefused] = useState(false);
  const unit = units[LIMIT_INFO[limit].unit];

  const save = async (text: string) => {
    // Three outcomes: blank text gives undefined (no limit), unreadable text gives null (refused),
    // and "500k" gives 500000.
    const amount = text.trim() ? parseLimitAmount(limit, text) : undefined;
    // Set before any return, so that the next readable or empty text also takes the hint away.
    setIsRefused(amount === null);
    if (amount === null) return false;
    // "500k" and 500000 are the same limit.
    if (amount === setting.value) return true;
    // An emptied field removes the setting instead of storing a zero.
    const saved = await (amount === undefined ? setting.clear() : setting.set(amount));
    // The field shows the new limit before it holds, and so may those who are held against it.
    void queryClient.invalidateQueries({ queryKey: queryKeys.limits });
    return saved;
  };
  // Shows the stored number in plain digits, so "500k" comes back as 500000. An unset limit gives
  // an empty text, which lets the placeholder show.
  const stored = setting.value?.toString() ?? "";
  const text = useDebouncedText({ value: stored, set: save });
  // The hint for a refused text goes before an error of the setting. The red mark also needs the
  // text to differ from the stored one, so returning to the stored amount drops it at once.
  return (
    <SettingRow
      id={`limits.${limit}`}
      setting={setting}
      error={isRefused ? unit.hint : setting.error}
    >
      {(label) => (
        <span className="flex items-center gap-2">
          <TextInput
            {...label}
            {...text}
            inputMode="decimal"
            placeholder="No limit"
            invalid={isRefused && text.value !== stored}
            className="w-28 text-right tabular-nums"
          />
          <span className="w-14 text-sm text-muted">{unit.word}</span>
        </span>
      )}
    </SettingRow>
  );
}
