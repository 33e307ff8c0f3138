/*
 * Draws the menu for choosing where the agent works: locally, in a codespace, on another computer
 * or on an SSH host. It keeps no choice of its own; the current one comes in through the props,
 * and picks leave through callbacks. One workspace list serves two submenus: its remote folders
 * fill the one for other computers, and its SSH folders supply the known hosts. The button's icon
 * follows the environment, while its text can be the name of a computer or host.
 */
import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { ChevronDown, Plus } from "lucide-react";
import { sshHostName } from "../../client/ssh-host-name.ts";
import { useDevices } from "../../client/use-devices.ts";
import { useSshHosts } from "../../client/use-ssh-hosts.ts";
import { workspaceEnvironmentHere } from "../../client/workspace-environment.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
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
import { Submenu } from "../../kit/submenu.tsx";
import { CodespaceSubmenu } from "./codespace-submenu.tsx";
import {
  type Environment,
  environmentIcons,
  environmentLabels,
  useEnvironments,
} from "./environments.ts";
import { folderActions } from "./folder-actions.ts";
import { RemoteComputers } from "./remote-computers.tsx";
import { SshHostSubmenu } from "./ssh-host-submenu.tsx";

export interface EnvironmentMenuProps {
  environment: Environment;
  /**
   * The chosen folder. Its device names the button in the remote environment, and its host marks
   * the current codespace in the cloud one.
   */
  folder: WorkspaceSummary | undefined;
  /** The chosen one, among SSH hosts. */
  sshHost: string | null;
  /**
   * The second argument comes with a pick among the remote computers; choosing the local
   * environment leaves it out.
   */
  onEnvironmentChange: (environment: Environment, folder?: string) => void;
  onPickCodespace: (codespace: CodespaceSummary) => void;
  /**
   * Serves two items of the cloud submenu: the one that opens a repository and the one that offers
   * to connect GitHub.
   */
  onOpenRepository: () => void;
  onPickSshHost: (host: string) => void;
  onAddSshConnection: () => void;
}

export function EnvironmentMenu(props: EnvironmentMenuProps) {
  const { environment, folder, sshHost, onEnvironmentChange, onOpenRepository } = props;
  // Decides whether the local and SSH entries appear; the cloud and remote submenus are there
  // regardless.
  const { offered } = useEnvironments();
  const { data: all = [] } = useWorkspaces();
  const connections = useSshHosts();
  // Judged from this computer, so the same folder can be remote here and local on another device.
  const elsewhere = all.filter((one) => workspaceEnvironmentHere(one) === "remote");
  // Device names are needed only for folders elsewhere, so the argument is false while there are
  // none.
  const { data: devices = [] } = useDevices(elsewhere.length > 0);

  // The fallback covers a missing id, a device that isn't in the list and the time before the
  // devices have loaded.
  const computerName = (id: string | null | undefined) =>
    devices.find((device) => device.id === id)?.name ?? "Another computer";
  // The later assignments win: a chosen SSH host names the button before anything else, then the
  // computer of a remote folder, and otherwise the environment's general label.
  let text: string = environmentLabels[environment];
  if (environment === "remote" && folder) text = computerName(folder.deviceId);
  if (sshHost) text = sshHostName(connections, sshHost);

  // The submenus get a current value from the folder only if their own environment is chosen, and
  // null otherwise. An SSH folder has a host too, so without that check its host would be passed
  // on as the current codespace. The known SSH hosts are collected from folders, so a host with
  // two folders is handed over twice.
  return (
    <MenuRoot>
      <MenuTrigger
        render={
          <Button
            variant="ghost"
            size="sm"
            leadingIcon={environmentIcons[environment]}
            trailingIcon={ChevronDown}
            aria-label={`Environment: ${text}`}
            className="min-w-0 text-secondary"
          />
        }
      >
        <span className="truncate">{text}</span>
      </MenuTrigger>
      <MenuContent className="w-50">
        {offered.includes("local") && (
          <MenuRadioGroup value={environment}>
            <MenuRadioItem
              value="local"
              icon={environmentIcons.local}
              onClick={() => onEnvironmentChange("local")}
            >
              {environmentLabels.local}
            </MenuRadioItem>
          </MenuRadioGroup>
        )}
        <Submenu label={environmentLabels.cloud} icon={environmentIcons.cloud}>
          <CodespaceSubmenu
            current={environment === "cloud" ? (folder?.host ?? null) : null}
            onPick={props.onPickCodespace}
            onConnect={onOpenRepository}
          />
          <MenuSeparator />
          <MenuItem icon={folderActions.cloud?.icon} onClick={onOpenRepository}>
            {folderActions.cloud?.label}
          </MenuItem>
        </Submenu>
        <Submenu label={environmentLabels.remote} icon={environmentIcons.remote}>
          <RemoteComputers
            folders={elsewhere}
            current={environment === "remote" ? (folder?.deviceId ?? null) : null}
            nameOf={computerName}
            onPick={(id) => onEnvironmentChange("remote", id)}
          />
        </Submenu>
        {offered.includes("ssh") && (
          <Submenu label={environmentLabels.ssh} icon={environmentIcons.ssh}>
            <SshHostSubmenu
              known={all.flatMap(({ kind, host }) => (kind === "ssh" && host ? [host] : []))}
              connections={connections}
              current={sshHost}
              onPick={props.onPickSshHost}
            />
            <MenuSeparator />
            <MenuItem icon={Plus} onClick={props.onAddSshConnection}>
              Add SSH connection…
            </MenuItem>
          </Submenu>
        )}
      </MenuContent>
    </MenuRoot>
  );
}
