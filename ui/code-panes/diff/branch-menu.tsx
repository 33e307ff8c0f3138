/*
 * Shows the current branch as a menu that checks out another one or opens the dialog for a new
 * one. Checkouts run through the git action handed in by the parent, so their progress shows on
 * this button while their error is left to the parent to draw. The dialog runs an action of its
 * own and keeps its errors to itself.
 */
import { ChevronDown, GitBranch, Plus } from "lucide-react";
import { useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import {
  MenuContent,
  MenuItem,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";
import { NewBranchDialog } from "./new-branch-dialog.tsx";
import { useBranches } from "./use-branches.ts";
import type { GitAction } from "./use-git-action.ts";

export interface BranchMenuProps {
  workspaceId: string;
  /** Null on a detached head. */
  branch: string | null;
  /**
   * Shared with the parent's other git controls, so `pending` may name an action that is not a
   * checkout; the button compares the name before it shows loading.
   */
  git: GitAction;
}

export function BranchMenu({ workspaceId, branch, git }: BranchMenuProps) {
  const [open, setOpen] = useState(false);
  // The list is fetched only while the menu is open. Until there is data, a disabled item shows
  // the loading text or the error.
  const { data, error } = useBranches(workspaceId, open);
  const creating = useDialogState();
  // With `create: false` the call names an existing branch; the new branch dialog uses the same
  // call with true. A failure does not throw here, as `run` turns it into `git.error`.
  const checkout = (name: string) =>
    git.run("checkout", () =>
      rpcClient.call("git.checkout", { workspaceId, branch: name, create: false }),
    );
  return (
    <>
      <MenuRoot open={open} onOpenChange={setOpen}>
        <MenuTrigger
          render={
            <Button
              variant="ghost"
              size="sm"
              leadingIcon={GitBranch}
              trailingIcon={ChevronDown}
              loading={git.pending === "checkout"}
              aria-label={`Branch: ${branch ?? "detached HEAD"}`}
              className="min-w-0"
            />
          }
        >
          <span className="truncate">{branch ?? "Detached HEAD"}</span>
        </MenuTrigger>
        <MenuContent>
          {!data && (
            <MenuItem disabled>
              {error ? describeError(error).message : "Loading branches…"}
            </MenuItem>
          )}
          {data && (
            <MenuRadioGroup value={data.current} onValueChange={checkout}>
              {data.branches.map((name) => (
                <MenuRadioItem key={name} value={name}>
                  {name}
                </MenuRadioItem>
              ))}
            </MenuRadioGroup>
          )}
          <MenuSeparator />
          <MenuItem icon={Plus} onClick={creating.show}>
            New branch…
          </MenuItem>
        </MenuContent>
      </MenuRoot>
      <NewBranchDialog
        key={creating.key}
        workspaceId={workspaceId}
        open={creating.open}
        onOpenChange={creating.onOpenChange}
      />
    </>
  );
}
