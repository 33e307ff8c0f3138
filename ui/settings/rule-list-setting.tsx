/*
 * Edits a setting whose value is an array of strings. Typed text is trimmed, checked and then
 * saved as part of a whole new array through the binding, and a removal saves the array without
 * that position. Two kinds of error share one place in the row: a local one about the typed text,
 * and the binding's own about a failed save, with the local one going first.
 */
import { X } from "lucide-react";
import { type FormEvent, useState } from "react";
import { Button } from "../kit/button.tsx";
import { IconButton } from "../kit/icon-button.tsx";
import { TextInput } from "../kit/text-input.tsx";
import type { SettingBinding } from "./setting-binding.ts";
import { SettingRow } from "./setting-row.tsx";

export interface RuleListSettingProps {
  id: string;
  setting: SettingBinding<string[] | undefined>;
  /** Why a text can't be added; undefined when it can. */
  validate: (rule: string) => string | undefined;
  inputLabel: string;
  placeholder: string;
  /** Stands in place of an empty list. */
  empty?: string;
}

/** A row with a list of short texts, to which more can be added. */
export function RuleListSetting({
  id,
  setting,
  validate,
  inputLabel,
  placeholder,
  empty,
}: RuleListSettingProps) {
  // An unset setting counts as an empty list, so the first addition saves an array of one.
  const rules = setting.value ?? [];
  const [typed, setTyped] = useState("");
  // Undefined means that nothing is wrong with the text; only then does the row show the binding's
  // error.
  const [problem, setProblem] = useState<string>();

  const add = async (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would reload the page.
    event.preventDefault();
    const rule = typed.trim();
    if (!rule) return;
    // The duplicate check comes first, so validate is asked only about new texts. With ["a"]
    // stored, typing " a " is trimmed to "a" and refused here.
    const found = rules.includes(rule) ? "That is in the list already." : validate(rule);
    setProblem(found);
    // The field is emptied only when the save reports success; after a failure the text stays,
    // ready for another try.
    if (!found && (await setting.set([...rules, rule]))) setTyped("");
  };

  return (
    <SettingRow id={id} setting={setting} error={problem ?? setting.error} stacked>
      {rules.length > 0 ? (
        <ul className="mb-2">
          {rules.map((rule, index) => (
            <li
              // biome-ignore lint/suspicious/noArrayIndexKey: the same rule may stand twice
              key={`${index} ${rule}`}
              className="flex items-center gap-2 border-b border-subtle py-1 first:border-t"
            >
              <span title={rule} className="min-w-0 flex-1 truncate font-mono text-sm">
                {rule}
              </span>
              <IconButton
                icon={X}
                size="xs"
                label={`Remove ${rule}`}
                onClick={() => setting.set(rules.filter((_, other) => other !== index))}
              />
            </li>
          ))}
        </ul>
      ) : (
        empty && <p className="mb-2 text-sm text-muted">{empty}</p>
      )}
      <form onSubmit={add} className="flex gap-2">
        <TextInput
          aria-label={inputLabel}
          placeholder={placeholder}
          spellCheck={false}
          autoComplete="off"
          invalid={problem !== undefined}
          value={typed}
          onChange={(event) => {
            setTyped(event.target.value);
            // The complaint was about the earlier text, so any edit withdraws it until the next
            // attempt to add.
            setProblem(undefined);
          }}
          className="flex-1 font-mono text-sm"
        />
        <Button type="submit" disabled={!typed.trim()}>
          Add
        </Button>
      </form>
    </SettingRow>
  );
}
