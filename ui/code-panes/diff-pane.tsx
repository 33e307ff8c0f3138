/*
 * Chooses what the Diff pane shows: a guest gets the session's changes to read, an unavailable
 * folder gets a note, and otherwise the full pane opens with its comparison menu. That menu's
 * choice and the git status together decide the comparison handed to the change list, which
 * fetches and draws the diff itself. Refresh marks the folder's cached queries stale, so status,
 * diff and branches need no refresh of their own here.
 */
import type { DiffCompare } from "@velmora/protocol/workspace-view";
import { ChevronDown, ListTree } from "lucide-react";
import { useState } from "react";
import { queryClient } from "../client/query-client.ts";
import { queryKeys } from "../client/query-keys.ts";
import { useGitStatus } from "../client/workspace-queries.ts";
import { Button } from "../kit/button.tsx";
import { IconButton } from "../kit/icon-button.tsx";
import {
  MenuContent,
  MenuItem,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuTrigger,
} from "../kit/menu.tsx";
import { ChangeList } from "./diff/change-list.tsx";
import { compareOptions } from "./diff/compare-options.ts";
import { useBranches } from "./diff/use-branches.ts";
import { PaneFrame, PaneTitle } from "./dock/pane-frame.tsx";
import { FolderNote } from "./folder-note.tsx";
import type { PaneContentProps } from "./pane-files.ts";

export default function DiffPaneFor(props: PaneContentProps) {
  const { frame, sessionId, session, folder, isGuest } = props;
  // Comes before the folder check, so a guest sees the session's changes even without an available
  // folder.
  if (isGuest) {
    return (
      <PaneFrame frame={frame} title="Diff">
        <ChangeList
          workspaceId={session?.workspaceId ?? "coop"}
          sessionId={sessionId}
          compare="session"
          showsFiles
          sessionOnly
        />
      </PaneFrame>
    );
  }
  if (!folder?.available) {
    return (
      <PaneFrame frame={frame} title="Diff">
        <FolderNote folder={folder} />
      </PaneFrame>
    );
  }
  // The hooks that need a folder id live in a component of their own, which is mounted only once
  // the folder is known to be available.
  return <DiffPane {...props} workspaceId={folder.id} />;
}

function DiffPane({ frame, sessionId, workspaceId }: PaneContentProps & { workspaceId: string }) {
  const { data: status } = useGitStatus(workspaceId);
  // Branches are asked for only when a status has arrived, so neither while it loads nor outside a
  // repository.
  const { data: branches } = useBranches(workspaceId, Boolean(status));
  // Keeps the person's choice even while the line below overrides it.
  const [chosen, setChosen] = useState<DiffCompare>("head");
  const [showsFiles, setShowsFiles] = useState(true);
  // Null means the folder is no repository, where only the session's start can be compared.
  // Undefined means the status is still loading, and the choice, at first "head", stands.
  const compare = status === null ? "session" : chosen;
  // While the status loads, the options are those of a repository with no known branch, so the
  // first label reads "HEAD → working tree" until the name arrives.
  const options = compareOptions(status !== null, status?.branch ?? null, branches?.defaultBranch);
  const label = (options.find(({ value }) => value === compare) ?? options[0])?.label;
  return (
    <PaneFrame
      frame={frame}
      title="Diff"
      start={
        <>
          <PaneTitle>Diff</PaneTitle>
          <IconButton
            size="xs"
            icon={ListTree}
            label="Changed files"
            aria-pressed={showsFiles}
            onClick={() => setShowsFiles(!showsFiles)}
          />
          <MenuRoot>
            <MenuTrigger
              render={
                <Button
                  variant="ghost"
                  size="sm"
                  trailingIcon={ChevronDown}
                  aria-label={`Compare: ${label}`}
                  className="min-w-0 text-secondary"
                />
              }
            >
              <span className="truncate">{label}</span>
            </MenuTrigger>
            <MenuContent>
              <MenuRadioGroup value={compare} onValueChange={setChosen}>
                {options.map((option) => (
                  <MenuRadioItem
                    key={option.value}
                    value={option.value}
                    description={option.description}
                  >
                    {option.label}
                  </MenuRadioItem>
                ))}
              </MenuRadioGroup>
            </MenuContent>
          </MenuRoot>
        </>
      }
      menu={
        <MenuItem
          onClick={() =>
            queryClient.invalidateQueries({ queryKey: queryKeys.workspace(workspaceId) })
          }
        >
          Refresh
        </MenuItem>
      }
    >
      <ChangeList
        key={workspaceId}
        workspaceId={workspaceId}
        sessionId={sessionId}
        compare={compare}
        showsFiles={showsFiles}
      />
    </PaneFrame>
  );
}
