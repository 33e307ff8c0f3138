/*
 * Draws the menu that decides which entries a sidebar list shows, how they are grouped and in what
 * order. It keeps no state: the current view comes in as a prop, and a choice goes out through
 * `set` as a patch with a single field, so the hints and ticks follow only once the owner passes
 * the changed view back. The label maps serve twice, as the hint beside a submenu and, through
 * Choices, as its radio items. The trigger takes the primary text colour while isChanged finds a
 * difference from the defaults.
 */
import type { SidebarView } from "@velmora/protocol/prefs";
import { SlidersHorizontal } from "lucide-react";
import {
  MenuCheckboxItem,
  MenuContent,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../kit/menu.tsx";
import { Submenu } from "../kit/submenu.tsx";
import { HeaderButton } from "./header-button.tsx";
import {
  environmentsHint,
  sidebarEnvironmentLabels,
  sidebarEnvironments,
  withEnvironment,
} from "./sidebar-environments.ts";

/**
 * The keys are the values of `view.status`, and their order here is the order of the radio items.
 */
export const statusLabels = { active: "Active", archived: "Archived", all: "All" } as const;

/**
 * "none" has to stay last: the separator is drawn right above it, so an entry added after it would
 * also land below the line.
 */
export const groupByLabels = {
  date: "Date",
  folder: "Folder",
  state: "State",
  custom: "Custom groups",
  none: "None",
} as const;

export const sortByLabels = {
  name: "Name",
  created: "Date created",
  activity: "Last activity",
} as const;

export interface SidebarViewOptionsProps {
  view: SidebarView;
  /** Changes what it is given. */
  set: (patch: Partial<SidebarView>) => void;
  /** What the list's entries are called. */
  noun: string;
}

/** Whether the list may leave something out, or stand in an unusual order. */
const isChanged = (view: SidebarView) =>
  view.status !== "active" ||
  view.environments.length < sidebarEnvironments.length ||
  view.groupBy !== "folder" ||
  view.sortBy !== "activity" ||
  view.showEmptyGroups;

/**
 * An "s" is appended to `noun` for the trigger's label, so it has to be a singular with a regular
 * plural: "chat" gives "View options for chats".
 */
export function SidebarViewOptions({ view, set, noun }: SidebarViewOptionsProps) {
  const { status, environments, groupBy, sortBy, showEmptyGroups } = view;
  // Compares lengths only, so it relies on `environments` holding no duplicates. Unticking "All
  // environments" leaves ["local"] instead of an empty list.
  const hasAll = environments.length === sidebarEnvironments.length;
  return (
    <MenuRoot>
      <MenuTrigger
        render={
          <HeaderButton
            icon={SlidersHorizontal}
            label={`View options for ${noun}s`}
            className={isChanged(view) ? "text-primary" : undefined}
          />
        }
      />
      <MenuContent className="w-56">
        <Submenu label="Status" hint={statusLabels[status]}>
          <Choices labels={statusLabels} value={status} choose={(next) => set({ status: next })} />
        </Submenu>
        <Submenu label="Environment" hint={environmentsHint(environments)}>
          <MenuCheckboxItem
            checked={hasAll}
            onCheckedChange={(all) =>
              set({ environments: all ? [...sidebarEnvironments] : ["local"] })
            }
          >
            All environments
          </MenuCheckboxItem>
          <MenuSeparator />
          {sidebarEnvironments.map((environment) => (
            <MenuCheckboxItem
              key={environment}
              checked={environments.includes(environment)}
              onCheckedChange={(on) =>
                set({ environments: withEnvironment(environments, environment, on) })
              }
            >
              {sidebarEnvironmentLabels[environment]}
            </MenuCheckboxItem>
          ))}
        </Submenu>
        <Submenu label="Group by" hint={groupByLabels[groupBy]}>
          <Choices
            labels={groupByLabels}
            value={groupBy}
            separatedFrom="none"
            choose={(next) => set({ groupBy: next })}
          />
        </Submenu>
        <Submenu label="Sort by" hint={sortByLabels[sortBy]}>
          <Choices labels={sortByLabels} value={sortBy} choose={(next) => set({ sortBy: next })} />
        </Submenu>
        <MenuSeparator />
        <MenuCheckboxItem
          checked={showEmptyGroups}
          onCheckedChange={(next) => set({ showEmptyGroups: next })}
        >
          Show empty groups
        </MenuCheckboxItem>
      </MenuContent>
    </MenuRoot>
  );
}

interface ChoicesProps<Value extends string> {
  labels: Readonly<Record<Value, string>>;
  value: Value;
  choose: (value: Value) => void;
  /** The one that stands below a line. */
  separatedFrom?: Value;
}

/**
 * The items are made from the keys of `labels`, and `choose` receives the picked key. Object.keys
 * is typed as string[], hence the cast back to Value. Without `separatedFrom` no key matches, and
 * the `false` put in place of the separator renders nothing.
 */
function Choices<Value extends string>({
  labels,
  value,
  choose,
  separatedFrom,
}: ChoicesProps<Value>) {
  return (
    <MenuRadioGroup value={value} onValueChange={choose}>
      {(Object.keys(labels) as Value[]).flatMap((key) => [
        key === separatedFrom && <MenuSeparator key="separator" />,
        <MenuRadioItem key={key} value={key}>
          {labels[key]}
        </MenuRadioItem>,
      ])}
    </MenuRadioGroup>
  );
}
