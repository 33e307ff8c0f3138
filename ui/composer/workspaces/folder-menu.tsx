/*
 * Shows the chosen folder on a button and opens a menu to change it. Choices are radio items whose
 * values are workspace ids or the `noFolder` marker, and both go to `onChange` as plain strings.
 * Adding a folder is left to the parent through `onAction`, which reports back through the
 * `adding` flag.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { ChevronDown, Folder, FolderX } from "lucide-react";
import { useDevices } from "../../client/use-devices.ts";
import { workspaceLabel } from "../../client/workspace-label.ts";
import { Button } from "../../kit/button.tsx";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuItem,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";
import type { EnvironmentPickerProps } from "./environment-picker.tsx";
import { openFoldersFirstText } from "./environments.ts";
import { folderActions } from "./folder-actions.ts";
import { noFolder } from "./use-environment-choice.ts";
import { WorkspaceKindBadge } from "./workspace-badges.tsx";

export interface FolderMenuProps extends EnvironmentPickerProps {
  adding: boolean;
  /** Adds a folder of the environment. */
  onAction: (() => void) | undefined;
}

export function FolderMenu(props: FolderMenuProps) {
  // `noFolder` is read from `props` below and not taken out here, because it would shadow the
  // imported marker of the same name.
  const { environment, folders, value, adding, onChange, onAction } = props;
  const { data: devices = [] } = useDevices(environment === "remote");
  const folder = value?.kind === "folder" ? value.workspace : undefined;
  // A scratch workspace is of kind "folder" but stands for having no folder, so it gets the
  // crossed-out icon.
  const hasFolder = folder && !folder.scratch;
  // Needs both a handler and an entry for the environment; without either, the menu offers no way
  // to add a folder.
  const action = onAction && folderActions[environment];

  // Remote folders are told apart by their computer, as in "Laptop · /home/ada/app". The general
  // name stands in while the devices are loading or when the id is not among them. SSH folders
  // show their label instead of the bare root.
  const tooltipOf = (one: WorkspaceSummary) => {
    if (environment === "remote") {
      const name = devices.find(({ id }) => id === one.deviceId)?.name ?? "Another computer";
      return `${name} · ${one.root}`;
    }
    return one.kind === "ssh" ? workspaceLabel(one) : one.root;
  };

  // The scratch item needs no check of its own, since it appears only where `noFolder` is set.
  // When this is false and there is no action, a disabled item explains the empty menu.
  const hasItems = props.noFolder || folders.length > 0;
  return (
    <MenuRoot>
      <MenuTrigger
        render={
          <Button
            variant="ghost"
            size="sm"
            loading={adding}
            leadingIcon={!value || hasFolder ? Folder : FolderX}
            trailingIcon={ChevronDown}
            className="min-w-0 text-secondary"
          />
        }
      >
        <span className="truncate">
          {folder && workspaceLabel(folder)}
          {value?.kind === "none" && "No folder"}
          {!value && "Select folder…"}
        </span>
        {folder && <WorkspaceKindBadge kind={folder.kind} />}
      </MenuTrigger>
      <MenuContent className="w-72">
        <MenuRadioGroup
          value={value?.kind === "none" ? noFolder : (folder?.id ?? null)}
          onValueChange={onChange}
        >
          {props.noFolder && (
            <MenuRadioItem
              value={noFolder}
              icon={FolderX}
              title="A new, empty folder for each session"
            >
              No folder
            </MenuRadioItem>
          )}
          {props.noFolder && folder?.scratch && (
            <MenuRadioItem
              value={folder.id}
              icon={FolderX}
              title="No folder, with this session's files"
            >
              No folder, this session's files
            </MenuRadioItem>
          )}
          {props.noFolder && folders.length > 0 && <MenuSeparator />}
          {folders.length > 0 && (
            <MenuGroup>
              <MenuGroupLabel>Recent</MenuGroupLabel>
              {folders.map((one) => (
                <MenuRadioItem
                  key={one.id}
                  value={one.id}
                  icon={Folder}
                  title={tooltipOf(one)}
                  disabled={!one.available}
                  description={one.available ? undefined : "Its computer is offline"}
                >
                  <span className="mr-2">{workspaceLabel(one)}</span>
                  <WorkspaceKindBadge kind={one.kind} />
                </MenuRadioItem>
              ))}
            </MenuGroup>
          )}
        </MenuRadioGroup>
        {action && hasItems && <MenuSeparator />}
        {action && (
          <MenuItem icon={action.icon} onClick={onAction}>
            {action.label}
          </MenuItem>
        )}
        {!action && !hasItems && (
          <MenuItem disabled description={openFoldersFirstText}>
            No folder available
          </MenuItem>
        )}
      </MenuContent>
    </MenuRoot>
  );
}
