import type { Port } from "@velmora/protocol/channel";
import type { PanelLink } from "../../browser/panel/panel-link.ts";

/** `ended` is called once, and only when the other side ends it. */
export function openPanelLink(
  port: Port,
  deliver: (message: unknown) => void,
  ended: () => void,
): PanelLink {
  port.onMessage((message) => deliver(message));
  const forget = port.onClose(ended);
  return {
    post: (message) => port.post(message),
    close: () => {
      forget();
      port.close();
    },
  };
}
