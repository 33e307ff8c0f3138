/*
 * Shows the desktop app's connection as a menu entry, with an icon and text for either this
 * computer or a server.
 */
import { Monitor, Server } from "lucide-react";
import { urlHost } from "../../client/url-host.ts";
import { useDesktopConnection } from "../../client/use-desktop-connection.ts";
import { MenuItem } from "../../kit/menu.tsx";

/** What the desktop app is connected to; browsers have nothing to choose. */
export function ConnectionMenuItem({ onClick }: { onClick: () => void }) {
  const { data: connection } = useDesktopConnection();
  // Covers both a connection that is still loading and one without a mode; no entry appears.
  if (!connection?.mode) return null;
  // Any other mode counts as a server, named by its host or, failing that, as “a server”.
  const isHere = connection.mode === "local";
  return (
    <MenuItem icon={isHere ? Monitor : Server} onClick={onClick}>
      {isHere
        ? "Running on this computer"
        : `Connected to ${urlHost(connection.serverUrl) ?? "a server"}`}
    </MenuItem>
  );
}
