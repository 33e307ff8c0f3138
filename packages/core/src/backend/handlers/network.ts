/*
 * Reports and changes network sharing, and signs out the devices that use it. Each handler gets
 * the service through `share`, which checks the platform on every call and throws `unsupported`
 * before the service is touched.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { HandlerFamily } from "../handler-family.ts";
import { canShare, type NetworkSharing } from "../network/network-sharing.ts";

export const networkHandlers: HandlerFamily = ({ platform, networkShare }) => {
  const share = (): NetworkSharing => {
    if (canShare(platform)) return networkShare;
    const message = "Only the desktop app running on this computer can share it on the network.";
    throw appError("unsupported", message);
  };

  return {
    "network.status": () => share().status(),
    "network.set": (change) => share().set(change),
    "network.signOutAll": () => {
      share().signOutAll();
      return share().status();
    },
  };
};
