/*
 * Renders the picker for a permission mode: a button with the current mode, a menu of the modes on
 * offer and a hidden status line that speaks changes. The caller holds the value, and picks go
 * back to it through `onChange`. The items have no handlers of their own, also those in the nested
 * plan submenu; they rely on the one radio group around them. Labels, icons and descriptions come
 * from the shared table of mode texts.
 */
import type { PermissionMode } from "@velmora/protocol/settings";
import { ChevronDown } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useAppInfo } from "../../client/app-info.ts";
import { Button } from "../../kit/button.tsx";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuTrigger,
} from "../../kit/menu.tsx";
import { Submenu } from "../../kit/submenu.tsx";
import { permissionModeTexts, sessionPermissionModes } from "./permission-modes.ts";

export interface PermissionModeMenuProps {
  value: PermissionMode;
  onChange: (mode: PermissionMode) => void;
  /**
   * Without it the session modes are shown. `planAuto` needs no entry of its own, as the `plan`
   * entry brings it along when the app info allows it.
   */
  modes?: readonly PermissionMode[];
  /** Tells of Shift+Tab. */
  hint?: boolean;
}

/** How freely the agent may act. */
export function PermissionModeMenu(props: PermissionModeMenuProps) {
  const { value, onChange, modes = sessionPermissionModes, hint = true } = props;
  // False as long as the app info hasn't loaded, so Plan is a plain item at first and becomes a
  // submenu once `planAuto` is reported.
  const hasPlanAuto = useAppInfo().data?.planAuto === true;
  const { label, short, icon } = permissionModeTexts[value];
  // Both plan modes share one colour on the button; of the others only bypassing permissions
  // stands out, in the danger colour.
  const isPlan = value === "plan" || value === "planAuto";
  return (
    <>
      <MenuRoot>
        <MenuTrigger
          render={
            <Button
              variant="ghost"
              size="sm"
              leadingIcon={icon}
              trailingIcon={ChevronDown}
              aria-label={`Permission mode: ${label}`}
              className={
                isPlan
                  ? "text-interactive-text"
                  : value === "bypassPermissions"
                    ? "text-danger-text"
                    : "text-secondary"
              }
            />
          }
        >
          {short}
        </MenuTrigger>
        <MenuContent side="top" className="w-[320px]">
          <MenuRadioGroup value={value} onValueChange={onChange}>
            <MenuGroup>
              <MenuGroupLabel>
                {hint ? "Permission mode · Shift+Tab to switch" : "Permission mode"}
              </MenuGroupLabel>
              {modes.map((mode) =>
                mode === "plan" && hasPlanAuto ? (
                  <PlanModes key={mode} value={value} />
                ) : (
                  <ModeItem key={mode} mode={mode} />
                ),
              )}
            </MenuGroup>
          </MenuRadioGroup>
        </MenuContent>
      </MenuRoot>
      <ChangeAnnouncement text={`Permission mode: ${label}`} />
    </>
  );
}

/**
 * Must stand inside a `MenuRadioGroup`, which marks the chosen item and receives the pick.
 */
function ModeItem({ mode }: { mode: PermissionMode }) {
  const { label, description, icon } = permissionModeTexts[mode];
  return (
    <MenuRadioItem value={mode} icon={icon} description={description}>
      {label}
    </MenuRadioItem>
  );
}

/**
 * Takes the place of the single Plan item when both ways of planning are on offer. Its two items
 * set `plan` and `planAuto` in the same group as the other modes.
 */
function PlanModes({ value }: { value: PermissionMode }) {
  const { label, icon } = permissionModeTexts.plan;
  // Shows beside the closed submenu which way of planning is on. In any other mode it's undefined,
  // so the entry doesn't look chosen.
  const hint = value === "planAuto" ? "Auto" : value === "plan" ? "Manual" : undefined;
  return (
    <Submenu label={label} icon={icon} hint={hint}>
      <MenuGroup>
        <MenuGroupLabel>Read and plan only; changes wait until you approve</MenuGroupLabel>
        <MenuRadioItem value="plan" description="You answer what it asks, as before">
          Manual
        </MenuRadioItem>
        <MenuRadioItem
          value="planAuto"
          description="The reviewer answers instead: reads anywhere and commands that change nothing go ahead"
        >
          Auto
        </MenuRadioItem>
      </MenuGroup>
    </Submenu>
  );
}

/** Says a change aloud, but not what was there from the beginning. */
function ChangeAnnouncement({ text }: { text: string }) {
  // Holds the text of the first render, so the first run of the effect finds no difference and
  // stays silent. The effect then drops it, so that a later return to the first mode is spoken as
  // well.
  const first = useRef(text);
  const [announced, setAnnounced] = useState("");
  useEffect(() => {
    if (text !== first.current) setAnnounced(text);
    first.current = "";
  }, [text]);
  return (
    <span role="status" className="sr-only">
      {announced}
    </span>
  );
}
