/*
 * Compares the server's version with the one built into this app and picks at most one banner. A
 * newer server gives a warning in the desktop app, but a reload button in a browser, where loading
 * the page again can fetch the newer app. An older server is mentioned only to an admin who has to
 * update it by hand. Equal versions show nothing.
 */
import { APP } from "@velmora/protocol/app";
import { compareVersions } from "@velmora/protocol/versions";
import { ArrowUpCircle, RefreshCw, TriangleAlert } from "lucide-react";
import { useAccount } from "../../client/account-queries.ts";
import { useAppInfo } from "../../client/app-info.ts";
import { desktopBridge } from "../../client/platform.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { Button } from "../../kit/button.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { Banner } from "./banner.tsx";

/** Tells when the server and this app are of different versions, and what to do about it. */
export function ServerVersionBanner() {
  const { data: server } = useAppInfo();
  const { account } = useAccount();
  const { settings } = useSettings();
  const openSettings = useOpenSettings();
  // This also covers the time before the server's info has arrived, when `server` is undefined.
  if (server?.surface !== "web") return null;

  const { version } = server;
  // Above zero means that the server is newer, below zero that this app is.
  const difference = compareVersions(version, APP.version);
  if (difference > 0 && desktopBridge) {
    return (
      <Banner icon={TriangleAlert} tone="warning">
        The server runs Velmora {version}, newer than this app. Some features may not work as
        intended.
      </Banner>
    );
  }
  if (difference > 0) {
    const reload = (
      <Button size="xs" variant="primary" onClick={() => location.reload()}>
        Reload
      </Button>
    );
    return (
      <Banner icon={RefreshCw} action={reload}>
        The server was updated to Velmora {version}.
      </Banner>
    );
  }
  // Falsy until both the account and the settings are loaded, so the hint doesn't flash up for
  // someone it isn't meant for. With automatic updates on there is nothing for the admin to do.
  const canUpdate = account?.role === "admin" && settings && !settings.server.autoUpdate;
  if (difference === 0 || !canUpdate) return null;
  return (
    <Banner icon={ArrowUpCircle}>
      The server runs an older version ({version}). Update it in{" "}
      <TextButton onClick={() => openSettings("server")}>Settings › Admin › Server</TextButton>.
    </Banner>
  );
}
