/*
 * Shows the model servers that a person has added from their devices, along with their Claude plan
 * and, where available, their media servers. Whether this device can lend over HTTP decides if
 * servers found here are offered and if a new one can be added. The list itself also shows servers
 * that belong to other devices. The add dialog is mounted once at the end and opened by the button
 * in the list.
 */
import { useQuery } from "@tanstack/react-query";
import { Plus, Server } from "lucide-react";
import { queryKeys } from "../client/query-keys.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { useDeviceLending } from "../client/use-device-lending.ts";
import { useDevices } from "../client/use-devices.ts";
import { useDialogState } from "../client/use-dialog-state.ts";
import { usePersonalMediaAvailable } from "../client/use-personal-media-available.ts";
import { Button } from "../kit/button.tsx";
import { AddServerDialog } from "./personal-models/add-server-dialog.tsx";
import { ClaudePlanSection } from "./personal-models/claude-plan-section.tsx";
import { ADD_ELSEWHERE, PersonalMediaSection } from "./personal-models/personal-media-section.tsx";
import { PersonalServerRow } from "./personal-models/personal-server-row.tsx";
import { TEXT_SERVERS } from "./personal-models/personal-servers.ts";
import { ServersFoundHere } from "./personal-models/servers-found-here.tsx";
import { settingMeta } from "./setting-meta.ts";
import { SettingRow } from "./setting-row.tsx";
import { SettingsSection } from "./settings-section.tsx";

/** What a person brings to a server: models on their own computers, and their own plan. */
export function PersonalModelsSettings() {
  // Undefined while loading, so "None yet." appears only once an empty list has really arrived.
  const { data: servers } = useQuery({
    queryKey: queryKeys.personalProviders,
    queryFn: () => rpcClient.call("personalProviders.list", {}),
  });
  const lending = useDeviceLending();
  const { data: devices } = useDevices(lending.server);
  // The id of the device this runs on, undefined until the devices have loaded. It is compared
  // with each server's `deviceId` to mark the ones that are here, and is passed on to the media
  // section.
  const deviceId = devices?.find(({ current }) => current)?.id;
  const hasMedia = usePersonalMediaAvailable();
  // `key` is taken out because React wants it given directly and not as part of a spread, and
  // `show` belongs to the button. What remains goes to the dialog as its props.
  const { key, show, ...dialog } = useDialogState();
  // When false, the section of found servers is left out, the add button is disabled, and the row
  // shows `ADD_ELSEWHERE` beneath it.
  const lends = lending.lends("http");
  // Ids, titles and descriptions come from the settings' shared metadata, so the sections here use
  // the same wording as that list.
  const [found, list] = [
    settingMeta("personalModels.detect"),
    settingMeta("personalModels.providers"),
  ];
  return (
    <>
      {lends && (
        <ServersFoundHere
          id={found.id}
          title={found.label}
          description={found.description}
          family={TEXT_SERVERS}
          icon={Server}
        />
      )}
      <SettingsSection id={list.id} title={list.label} description={list.description}>
        {servers?.length === 0 && <p className="text-muted">None yet.</p>}
        {servers?.map((server) => (
          <PersonalServerRow
            key={server.id}
            server={server}
            family={TEXT_SERVERS}
            icon={Server}
            isHere={server.deviceId === deviceId}
            removeText="Its models leave your model picker. Chats that used it stay in your history."
          />
        ))}
        <SettingRow
          id="personalModels.add"
          detail={!lends && <p className="mt-1 text-sm text-secondary">{ADD_ELSEWHERE}</p>}
        >
          <Button leadingIcon={Plus} disabled={!lends} onClick={show}>
            Add model server
          </Button>
        </SettingRow>
      </SettingsSection>
      <ClaudePlanSection />
      {hasMedia && <PersonalMediaSection deviceId={deviceId} />}
      <AddServerDialog
        key={key}
        {...dialog}
        title="Add model server"
        kindLabel="Type"
        family={TEXT_SERVERS}
      />
    </>
  );
}
