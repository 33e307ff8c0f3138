/*
 * Shows where the backend runs as two cards, this computer and a server, and marks the one in use.
 * Pressing a card opens its panel, which does the actual switching; this component only tracks
 * which card is open. Network sharing follows below the cards when the app runs locally and the
 * app info says that sharing is possible.
 */
import { Monitor, Server } from "lucide-react";
import { useState } from "react";
import { useAppInfo } from "../client/app-info.ts";
import { isLocalMode } from "../client/auth-flags.ts";
import { urlHost } from "../client/url-host.ts";
import { useDesktopConnection } from "../client/use-desktop-connection.ts";
import { ModeCard } from "./connection/mode-card.tsx";
import { NetworkSharing } from "./connection/network-sharing.tsx";
import { ServerAddressForm } from "./connection/server-address-form.tsx";
import { SwitchToLocalPanel } from "./connection/switch-to-local-panel.tsx";
import { settingMeta } from "./setting-meta.ts";
import { SettingsSection } from "./settings-section.tsx";

/** Where the desktop app's backend runs. */
export function ConnectionSettings() {
  const { data: connection } = useDesktopConnection();
  const canShare = useAppInfo().data?.networkShare ?? false;
  // One value for both cards, so opening one closes the other.
  const [open, setOpen] = useState<"local" | "server" | null>(null);
  // Has to stay below the hooks, which must run in the same order on every render.
  if (!connection) return null;

  const isLocal = isLocalMode();
  // May come out empty; the server card then keeps its general description even when it is the one
  // in use.
  const host = urlHost(connection.serverUrl);
  const { label, description } = settingMeta("connection.mode");
  // Serves both panels' Cancel, and also the local card's press while already local: there is
  // nothing to switch to, so that press never opens a panel.
  const close = () => setOpen(null);
  // With "local" open, pressing "server" gives "server", and pressing "server" again gives null.
  const toggle = (card: "local" | "server") => setOpen(open === card ? null : card);

  return (
    <>
      <SettingsSection id="connection.mode" title={label} description={description}>
        <ModeCard
          icon={Monitor}
          title="This computer"
          description="Velmora runs here, with your own models and keys. Your chats and settings stay on this computer."
          current={isLocal}
          action={isLocal ? undefined : "Switch…"}
          open={open === "local"}
          onToggle={() => (isLocal ? close() : toggle("local"))}
        >
          <SwitchToLocalPanel host={host} onCancel={close} />
        </ModeCard>
        <ModeCard
          icon={Server}
          title="A Velmora server"
          description={
            !isLocal && host
              ? `Signed in to ${host}. Your chats, models and keys live there, and this computer lends the folders you open.`
              : "Your chats, models and keys live on a server you or your team run. This computer lends the folders you open."
          }
          current={!isLocal}
          action={isLocal ? "Switch…" : "Change…"}
          open={open === "server"}
          onToggle={() => toggle("server")}
        >
          <ServerAddressForm isOnServer={!isLocal} onCancel={close} />
        </ModeCard>
      </SettingsSection>
      {isLocal && canShare && <NetworkSharing />}
    </>
  );
}
