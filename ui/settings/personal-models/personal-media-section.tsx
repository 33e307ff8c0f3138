/*
 * Draws the settings for a person's own image and sound servers: those found running here, those
 * already saved, and a dialog for adding one by hand. MEDIA_SERVERS is handed to the search, the
 * rows and the dialog alike, so they share one set of calls and one query key. Whether this
 * computer lends over "ws" decides if servers can be added from here.
 */
import { Image, Plus } from "lucide-react";
import { useDeviceLending } from "../../client/use-device-lending.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { usePersonalImageProviders } from "../../client/use-personal-image-providers.ts";
import { Button } from "../../kit/button.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { AddServerDialog } from "./add-server-dialog.tsx";
import { PersonalServerRow } from "./personal-server-row.tsx";
import { MEDIA_SERVERS } from "./personal-servers.ts";
import { ServersFoundHere } from "./servers-found-here.tsx";

export const ADD_ELSEWHERE =
  "Open the desktop app on the computer that runs them, signed in to this server, and add them there.";

/** The person's own servers of pictures and sounds. */
export function PersonalMediaSection({ deviceId }: { deviceId: string | undefined }) {
  // Stays undefined until the list has loaded, and nothing is drawn for it then; "None yet." needs
  // a loaded, empty list.
  const { data: servers } = usePersonalImageProviders();
  // React reserves key and doesn't pass it on as a prop, so it is split from the rest and set by
  // itself. A new key mounts the dialog afresh and drops what was typed in it.
  const { key, show, ...dialog } = useDialogState();
  // When false, ServersFoundHere isn't mounted, so its search doesn't run either, and the button
  // gives way to the hint on where to add servers.
  const lends = useDeviceLending().lends("ws");
  return (
    <>
      {lends && (
        <ServersFoundHere
          title="Servers found on this computer"
          description="Image and sound servers answering on their default ports here (ComfyUI, Forge, Kokoro and others)."
          family={MEDIA_SERVERS}
          icon={Image}
        />
      )}
      <SettingsSection
        title="Image and sound servers on your computers"
        description="ComfyUI, Forge, Kokoro and other image and sound servers on your own computers. Only you see their models, and only while that computer is connected."
      >
        {servers?.length === 0 && <p className="text-muted">None yet.</p>}
        {servers?.map((server) => (
          <PersonalServerRow
            key={server.id}
            server={server}
            family={MEDIA_SERVERS}
            icon={Image}
            isHere={server.deviceId === deviceId}
            removeText="Its models leave your image model list. Images you made with it stay in your chats."
          />
        ))}
        <Button leadingIcon={Plus} disabled={!lends} onClick={show}>
          Add server
        </Button>
        {!lends && <p className="text-sm text-muted">{ADD_ELSEWHERE}</p>}
      </SettingsSection>
      <AddServerDialog
        key={key}
        {...dialog}
        title="Add server"
        kindLabel="Server"
        family={MEDIA_SERVERS}
      />
    </>
  );
}
