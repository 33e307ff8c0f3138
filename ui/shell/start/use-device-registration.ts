import { useEffect } from "react";
import { toast } from "sonner";
import { describeError, errorCode } from "../../client/describe-error.ts";
import { desktopBridge } from "../../client/platform.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { getTransport } from "../../client/transport/get-transport.ts";

/** Tells the backend which computer this is, on every new connection, while the person is in the app. */
export function useDeviceRegistration(active: boolean): void {
  useEffect(() => {
    if (!active || !desktopBridge) return;
    const { id, name, platform } = desktopBridge.device;
    const register = () =>
      rpcClient.call("devices.register", { id, name, platform }).catch((error: unknown) => {
        // A lock that was just found out: taking it off registers again.
        if (errorCode(error) !== "locked") toast.error(describeError(error).message);
      });
    void register();
    return getTransport().onReconnect(() => void register());
  }, [active]);
}
