import { desktopBridge } from "../../client/platform.ts";

export interface DesktopNotice {
  readonly title: string;
  readonly body: string;
  /** A later notice with the same one takes its place. */
  readonly tag: string;
  readonly onClick: () => void;
}

/** Only for somebody who isn't looking at the app anyway, and agreed to it. */
export function notifyOnDesktop({ title, body, tag, onClick }: DesktopNotice): void {
  if (document.hasFocus() || globalThis.Notification?.permission !== "granted") return;
  const notification = new Notification(title, { body, tag });
  notification.onclick = () => {
    notification.close();
    if (desktopBridge) desktopBridge.focusWindow();
    else window.focus();
    onClick();
  };
}
