/*
 * Gives the host a role select, a trust checkbox and a removal for one guest. Role and trust are
 * sent at once, each as its own change through `participant`, and a failure becomes a toast.
 * Neither is stored here, so the values shown come from `person`. Removal is the one action that
 * asks for confirmation first.
 */
import type { Participant } from "@velmora/protocol/coop";
import { useState } from "react";
import { toastError } from "../../client/toast-error.ts";
import { coopActions } from "../../conversation/coop/coop-actions.ts";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { MenuCheckboxItem, MenuItem, MenuSeparator } from "../../kit/menu.tsx";
import { OptionsMenu } from "../../kit/options-menu.tsx";
import { Select } from "../../kit/select.tsx";
import { coopGuestRoles } from "../coop-roles.ts";

export interface CoopPersonControlsProps {
  sessionId: string;
  person: Participant;
}

/** What the host decides about one guest. */
export function CoopPersonControls({ sessionId, person }: CoopPersonControlsProps) {
  // The select tells only "viewer" apart and shows another role as "editor". For a viewer the
  // trust checkbox is disabled but still shows `trusted` as it stands, and changing the role sends
  // no change of trust along.
  const { id, name, role, trusted } = person;
  // The menu item only sets this to open the dialog; `remove` waits for the confirmation.
  const [removing, setRemoving] = useState(false);
  const { participant, remove } = coopActions(sessionId);
  return (
    <div className="flex items-center">
      <Select
        aria-label={`What ${name} can do`}
        options={coopGuestRoles}
        value={role === "viewer" ? "viewer" : "editor"}
        onValueChange={(next) => participant(id, { role: next }).catch(toastError)}
      />
      <OptionsMenu label={`More for ${name}`} className="w-64">
        <MenuCheckboxItem
          checked={trusted}
          disabled={role === "viewer"}
          description={`${name} can approve commands on your computer.`}
          onCheckedChange={(on) => participant(id, { trusted: on }).catch(toastError)}
        >
          Trust with approvals
        </MenuCheckboxItem>
        <MenuSeparator />
        <MenuItem danger onClick={() => setRemoving(true)}>
          Remove
        </MenuItem>
      </OptionsMenu>
      <ConfirmDialog
        open={removing}
        onOpenChange={setRemoving}
        title={`Remove ${name}?`}
        description={`${name} leaves this session. Their running turn stops and their waiting messages go.`}
        confirmLabel="Remove"
        onConfirm={() => remove(id).catch(toastError)}
      />
    </div>
  );
}
