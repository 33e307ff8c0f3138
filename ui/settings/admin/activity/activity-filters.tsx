/*
 * Draws the filter controls from the state of `useActivityFilters` and holds none itself. Each
 * control hands `change` just its own field, which is merged with the rest. The controls show the
 * raw `fields` and not the derived filter, so typing appears at once although the name is looked
 * for after a pause.
 */
import { Button } from "../../../kit/button.tsx";
import { Select } from "../../../kit/select.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { ACTIVITY_KIND_OPTIONS } from "./activity-filter.ts";
import type { ActivityFiltering } from "./use-activity-filters.ts";

export function ActivityFilters({ fields, active, change, clear }: ActivityFiltering) {
  // The two dates bound each other through `max` and `min`, and an empty one becomes undefined so
  // as to set no bound. These bounds steer the date picker; a date typed outside them still
  // reaches `change`. The button to clear follows `active`, which is already true while a name is
  // being typed.
  return (
    <search aria-label="Filter activity" className="flex flex-wrap items-center gap-2">
      <Select
        variant="field"
        aria-label="Type of activity"
        options={ACTIVITY_KIND_OPTIONS}
        value={fields.kind}
        onValueChange={(kind) => change({ kind })}
        className="w-40 narrow:w-full"
      />
      <TextInput
        aria-label="Person"
        placeholder="Person (username)"
        autoCapitalize="none"
        autoComplete="off"
        spellCheck={false}
        maxLength={80}
        value={fields.person}
        onChange={(event) => change({ person: event.target.value })}
        className="w-40 narrow:w-full"
      />
      <span className="flex items-center gap-2 text-secondary">
        From
        <TextInput
          type="date"
          aria-label="From date"
          max={fields.to || undefined}
          value={fields.from}
          onChange={(event) => change({ from: event.target.value })}
          className="w-32"
        />
      </span>
      <span className="flex items-center gap-2 text-secondary">
        To
        <TextInput
          type="date"
          aria-label="To date"
          min={fields.from || undefined}
          value={fields.to}
          onChange={(event) => change({ to: event.target.value })}
          className="w-32"
        />
      </span>
      {active && (
        <Button size="sm" variant="ghost" onClick={clear}>
          Clear filters
        </Button>
      )}
    </search>
  );
}
