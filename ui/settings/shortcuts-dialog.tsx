/*
 * Shows the shortcuts in two groups, read only. Changeable ones take their keys from the current
 * bindings, so a change made in the settings shows here as well, while the fixed message box keys
 * come from a constant list. The button in the footer closes the dialog and then opens the
 * settings page where they can be changed.
 */
import type { Shortcut } from "@velmora/protocol/shortcuts";
import type { ReactNode } from "react";
import { useOpenSettings } from "../client/settings-address.ts";
import { useShortcuts } from "../client/shortcuts.ts";
import { Button } from "../kit/button.tsx";
import { Dialog, DialogFooter, DialogRoot } from "../kit/dialog.tsx";
import { BindingKeycaps, Keycaps } from "./shortcuts/keycaps.tsx";
import { FIXED_MESSAGE_BOX_KEYS, listedShortcuts } from "./shortcuts/shortcut-lists.ts";

export interface ShortcutsDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** All shortcuts at a glance, with the way to change them. */
export function ShortcutsDialog({ open, onOpenChange }: ShortcutsDialogProps) {
  const bindings = useShortcuts();
  const openSettings = useOpenSettings();
  // Labels come from the shortcut's definition but keys from the bindings in force. One that is
  // turned off still gets its line, with "Off" in place of keys.
  const changeable = ({ id, label }: Shortcut) => (
    <Line key={id} label={label}>
      <BindingKeycaps binding={bindings[id]} />
    </Line>
  );
  // Fixed keys have no id, so the label serves as the React key and must be unique among them.
  const fixed = ({ label, keys }: (typeof FIXED_MESSAGE_BOX_KEYS)[number]) => (
    <Line key={label} label={label}>
      <Keycaps keys={keys} />
    </Line>
  );

  // The fixed keys are split by position: the first three (send, new line, stop) stand before the
  // changeable ones and the other three after them. Adding or reordering entries in that list
  // moves the split.
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog title="Keyboard shortcuts" width={440}>
        <Group title="App">{listedShortcuts("App").map(changeable)}</Group>
        <Group title="Message box">
          {FIXED_MESSAGE_BOX_KEYS.slice(0, 3).map(fixed)}
          {listedShortcuts("Message box").map(changeable)}
          {FIXED_MESSAGE_BOX_KEYS.slice(3).map(fixed)}
        </Group>
        <DialogFooter>
          <Button
            onClick={() => {
              onOpenChange(false);
              openSettings("shortcuts");
            }}
          >
            Change shortcuts
          </Button>
        </DialogFooter>
      </Dialog>
    </DialogRoot>
  );
}

function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="mb-4">
      <h3 className="mb-1 text-sm font-medium text-muted">{title}</h3>
      <ul>{children}</ul>
    </section>
  );
}

/**
 * Renders a list item, so it belongs inside the list that Group provides.
 */
function Line({ label, children }: { label: string; children: ReactNode }) {
  return (
    <li className="flex min-h-7.5 items-center gap-4">
      <span className="flex-1">{label}</span>
      {children}
    </li>
  );
}
