/*
 * Edits the rows of a choice or score without owning them: each change builds a new array for
 * `onChange`, and the parent's question remains the one source. Rows are found by key and not by
 * index, so an edit reaches the right row after others are removed. The only local state is the
 * key of the row added last, used for focus.
 */
import { Plus, X } from "lucide-react";
import { useState } from "react";
import { Button } from "../../kit/button.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { type DecideOption, type DecideQuestion, mostOptions, newOption } from "./decide-form.ts";

interface DecideOptionsEditorProps {
  question: DecideQuestion;
  /** The question's place, from 1. */
  place: number;
  error?: string;
  /**
   * Gets the whole new list. Removing is off at two rows and adding is off from
   * `mostOptions(type)` on. A list that is over the limit after a switch from choice to score is
   * not cut; its rows stay until they are removed.
   */
  onChange: (options: readonly DecideOption[]) => void;
}

/** The options of a choice, or the levels of a score. */
export function DecideOptionsEditor(props: DecideOptionsEditorProps) {
  const { question, place, error, onChange } = props;
  const { type, options } = question;
  const noun = type === "score" ? "level" : "option";
  // Undefined until a row is added here, so the rows present at first leave the focus alone.
  const [added, setAdded] = useState<number>();

  // Merges `part` into the row with this key and passes the other rows on as the same objects.
  const change = (key: number, part: Partial<DecideOption>) =>
    onChange(options.map((option) => (option.key === key ? { ...option, ...part } : option)));
  // Both updates come from one click and are rendered together, so the new field mounts with
  // `autoFocus` already true. Setting it later would do nothing, as it acts on mount.
  const add = () => {
    const option = newOption();
    setAdded(option.key);
    onChange([...options, option]);
  };
  // With three levels the hints read "Lowest level", "Level 2" and "Highest level"; a fourth row
  // turns the third into "Level 3".
  const placeholder = (row: number) => {
    if (type !== "score") return `Option ${row}`;
    if (row === 1) return "Lowest level";
    return row === options.length ? "Highest level" : `Level ${row}`;
  };

  return (
    <div className="flex flex-col gap-1.5">
      <p className="text-sm text-muted">{type === "score" ? "Levels, lowest first" : "Options"}</p>
      {options.map(({ key, name, description, described }, index) => {
        // The number shown shifts when an earlier row goes, which is why it is not used as the
        // React key.
        const row = index + 1;
        return (
          <div key={key} className="flex flex-col gap-1.5">
            <div className="flex items-center gap-1">
              <TextInput
                aria-label={`Question ${place}, ${noun} ${row}`}
                placeholder={placeholder(row)}
                autoFocus={key === added}
                value={name}
                onChange={(event) => change(key, { name: event.target.value })}
                className="mr-1 flex-1"
              />
              <Button
                size="sm"
                variant="ghost"
                aria-label={`Describe ${noun} ${row}`}
                aria-expanded={described}
                onClick={() => change(key, { described: !described })}
              >
                Describe
                {!described && description && (
                  <span aria-hidden className="size-1.5 rounded-full bg-interactive" />
                )}
              </Button>
              <IconButton
                size="sm"
                icon={X}
                label={`Remove ${noun} ${row}`}
                disabled={options.length <= 2}
                onClick={() => onChange(options.filter((option) => option.key !== key))}
              />
            </div>
            {described && (
              <TextInput
                aria-label={`Description of ${noun} ${row}`}
                placeholder="What it means, for the model"
                autoFocus
                value={description}
                onChange={(event) => change(key, { description: event.target.value })}
                className="ml-4"
              />
            )}
          </div>
        );
      })}
      <Button
        size="sm"
        variant="ghost"
        leadingIcon={Plus}
        disabled={options.length >= mostOptions(type)}
        onClick={add}
        className="self-start"
      >
        Add {noun}
      </Button>
      {error && <p className="text-sm text-danger-text">{error}</p>}
    </div>
  );
}
