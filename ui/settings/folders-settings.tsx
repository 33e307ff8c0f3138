import { desktopBridge } from "../client/platform.ts";
import { useDesktopConnection } from "../client/use-desktop-connection.ts";
import { useDeviceLending } from "../client/use-device-lending.ts";
import { FoldersSection } from "./folders/folders-section.tsx";
import { SshSection } from "./folders/ssh-section.tsx";

/** The folders that sessions work in, wherever they are, and the machines that hold them. */
export function FoldersSettings() {
  const { data: connection } = useDesktopConnection();
  const lending = useDeviceLending();
  const showSsh = Boolean(desktopBridge) && (connection?.mode === "local" || lending.ssh);
  return (
    <>
      <FoldersSection showSsh={showSsh} />
      {showSsh && <SshSection />}
    </>
  );
}
