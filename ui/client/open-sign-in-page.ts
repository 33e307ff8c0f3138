import { toast } from "sonner";
import { openExternal } from "./open-external.ts";
import { desktopBridge } from "./platform.ts";

/**
 * Opens another service's page on which the person signs in. Its address often comes after a wait, when
 * browsers stop new tabs: the person is then offered to open it themselves.
 */
export function openSignInPage(url: string): void {
  if (desktopBridge) {
    desktopBridge.openExternal(url);
    return;
  }
  const tab = window.open(url, "_blank");
  // The page must not reach back into this one; `noopener` wouldn't tell whether the tab opened.
  if (tab) tab.opener = null;
  else
    toast.info("Your browser stopped the sign-in page from opening.", {
      duration: 60_000,
      action: { label: "Open it", onClick: () => openExternal(url) },
    });
}
