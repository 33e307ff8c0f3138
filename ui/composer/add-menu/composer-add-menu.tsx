/*
 * Builds the + menu of the composer from what its page passes in. Upload is there for everyone;
 * folders, connectors, image model and research appear only when their props are given, and skills
 * once the workspace's commands have loaded. Choices go straight back through the callbacks, so
 * the menu holds no selection of its own.
 */
import { useNavigate } from "@tanstack/react-router";
import { Blocks, Paperclip, Plus, Sparkles, Telescope } from "lucide-react";
import { useAccount } from "../../client/account-queries.ts";
import { shortcutLabel, useShortcut } from "../../client/shortcuts.ts";
import { useSlashCommands } from "../../client/use-slash-commands.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import {
  MenuCheckboxItem,
  MenuContent,
  MenuItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";
import { Submenu } from "../../kit/submenu.tsx";
import { AddFolderMenu } from "./add-folder-menu.tsx";
import type { AddMenuChoices } from "./add-menu-choices.ts";
import { ConnectorsMenu } from "./connectors-menu.tsx";
import { ImageModelMenu } from "./image-model-menu.tsx";

/**
 * The inherited choices are optional, and leaving one out is how a page hides that entry.
 */
export interface ComposerAddMenuProps extends AddMenuChoices {
  onUpload: () => void;
  onSkill: (name: string) => void;
  workspaceId?: string | undefined;
}

/** Brings more than text into a message. */
export function ComposerAddMenu(props: ComposerAddMenuProps) {
  const { onUpload, onSkill, onAddFolder, workspaceId, connectors, research, imageModel } = props;
  const navigate = useNavigate();
  const { account } = useAccount();
  // Empty until the commands arrive, which simply leaves the Skills submenu out for the moment.
  const { data: commands = [] } = useSlashCommands(workspaceId);
  const uploadKeys = shortcutLabel(useShortcut("upload"));
  // Other kinds of slash commands are not offered here.
  const skills = commands.filter(({ kind }) => kind === "skill");
  // False while the account is unknown, so the plugins entry can't flash up for others.
  const isAdmin = account?.role === "admin";
  // An empty list counts as no connectors. Kept as a const, this check also narrows connectors for
  // TypeScript where its props are spread below.
  const hasConnectors = connectors !== undefined && connectors.list.length > 0;

  // Each separator repeats the conditions of the group beneath it, so an entry added to a group
  // must be added to its separator too; otherwise it could stand without a line above it.
  return (
    <MenuRoot>
      <MenuTrigger render={<IconButton icon={Plus} label="Add files and more" />} />
      <MenuContent side="top" align="start">
        <MenuItem icon={Paperclip} shortcut={uploadKeys} onClick={onUpload}>
          Upload or add files
        </MenuItem>
        {onAddFolder && <AddFolderMenu onAddFolder={onAddFolder} />}
        {(skills.length > 0 || hasConnectors || isAdmin) && <MenuSeparator />}
        {skills.length > 0 && (
          <Submenu label="Skills" icon={Sparkles}>
            {skills.map(({ name, description }) => (
              <MenuItem key={name} title={description} onClick={() => onSkill(name)}>
                {name}
              </MenuItem>
            ))}
          </Submenu>
        )}
        {hasConnectors && <ConnectorsMenu {...connectors} />}
        {isAdmin && (
          <MenuItem
            icon={Blocks}
            onClick={() => navigate({ to: "/customize", search: { tab: "plugins" } })}
          >
            Add plugins
          </MenuItem>
        )}
        {(imageModel || research) && <MenuSeparator />}
        {imageModel && <ImageModelMenu {...imageModel} />}
        {research && (
          <MenuCheckboxItem
            icon={Telescope}
            checked={research.on}
            onCheckedChange={research.onChange}
          >
            Research
          </MenuCheckboxItem>
        )}
      </MenuContent>
    </MenuRoot>
  );
}
