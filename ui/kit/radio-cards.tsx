/*
 * Renders a radio group as a column of cards, each with a label and a line of help. The choice
 * belongs to the caller: a click only reports the new value, and the card looks chosen once that
 * value comes back as `value`.
 */
import { Radio } from "@base-ui/react/radio";
import { RadioGroup } from "@base-ui/react/radio-group";
import { type ReactNode, useId } from "react";

export interface RadioCard<Value extends string> {
  /**
   * Must be unique within the group, as it serves as the React key and as part of the element ids.
   */
  value: Value;
  label: string;
  description: ReactNode;
}

export interface RadioCardsProps<Value extends string> {
  cards: readonly RadioCard<Value>[];
  value: Value;
  onValueChange: (value: Value) => void;
  "aria-labelledby"?: string;
  "aria-label"?: string;
}

/** One of a few, where each needs its line of help to be chosen well. */
export function RadioCards<Value extends string>({
  cards,
  value,
  onValueChange,
  ...label
}: RadioCardsProps<Value>) {
  // Keeps ids apart when two groups on a page share values. With an id of "r1", the card "weekly"
  // is named by "r1-weekly" and described by "r1-weekly-help".
  const id = useId();
  return (
    <RadioGroup<Value>
      {...label}
      value={value}
      onValueChange={onValueChange}
      className="flex flex-col gap-1.5"
    >
      {cards.map((card) => (
        <Radio.Root<Value>
          key={card.value}
          value={card.value}
          aria-labelledby={`${id}-${card.value}`}
          aria-describedby={`${id}-${card.value}-help`}
          className="group/radio flex cursor-default gap-2.5 rounded-md px-3 py-2.5 text-left inset-ring inset-ring-(--vm-border) transition-colors hover:bg-fill-ghost-hover data-checked:bg-interactive-subtle data-checked:inset-ring-interactive"
        >
          <span
            aria-hidden
            className="mt-0.5 size-4 shrink-0 rounded-full bg-fill-field inset-ring inset-ring-(--vm-border-stronger) group-data-checked/radio:inset-ring-5 group-data-checked/radio:inset-ring-interactive"
          />
          <span className="min-w-0 flex-1">
            <span id={`${id}-${card.value}`} className="block font-name">
              {card.label}
            </span>
            <span id={`${id}-${card.value}-help`} className="block text-sm text-muted">
              {card.description}
            </span>
          </span>
        </Radio.Root>
      ))}
    </RadioGroup>
  );
}
