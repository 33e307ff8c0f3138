/*
 * Draws groups of models as labelled menu sections with separators between them, and reports the
 * picked option's value through `onPick`.
 */
import { Fragment } from "react";
import { MenuGroup, MenuGroupLabel, MenuItem, MenuSeparator } from "../../kit/menu.tsx";
import type { AnswerWithGroup } from "./answer-with-groups.ts";

export interface AnswerWithGroupItemsProps {
  groups: readonly AnswerWithGroup[];
  onPick: (value: string) => void;
}

/**
 * A group's note stands as a paragraph when it has no models, and replaces the description of
 * disabled items. `source` is the key, so it must differ between groups.
 */
export function AnswerWithGroupItems({ groups, onPick }: AnswerWithGroupItemsProps) {
  return groups.map(({ source, label, note, models }, index) => (
    <Fragment key={source}>
      {index > 0 && <MenuSeparator />}
      <MenuGroup>
        <MenuGroupLabel>{label}</MenuGroupLabel>
        {!models.length && note && <p className="px-2.5 pb-1.5 text-sm text-muted">{note}</p>}
        {models.map((option) => (
          <MenuItem
            key={option.value}
            description={(option.disabled && note) || option.description}
            disabled={option.disabled}
            onClick={() => onPick(option.value)}
          >
            {option.label}
          </MenuItem>
        ))}
      </MenuGroup>
    </Fragment>
  ));
}
