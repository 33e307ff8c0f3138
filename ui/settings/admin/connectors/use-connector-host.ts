import { useAppInfo } from "../../../client/app-info.ts";
import { desktopBridge } from "../../../client/platform.ts";

export interface ConnectorHost {
  /** This is the desktop app signed in to a server, which it can lend connectors to. */
  readonly here: boolean;
  /** The system of the computer that would run a program. */
  readonly platform: string | undefined;
}

export function useConnectorHost(desktop: boolean): ConnectorHost {
  const { data: info } = useAppInfo();
  const here = !desktop && info?.surface === "web" && Boolean(desktopBridge?.lending);
  return { here, platform: desktop ? info?.platform : here ? desktopBridge?.platform : undefined };
}
