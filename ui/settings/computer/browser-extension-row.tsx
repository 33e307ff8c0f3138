/*
 * Shows whether a browser extension is connected and, if not, the ways to install one. The status
 * comes from the desktop bridge and is polled, so the row changes by itself after an installation.
 * Where the bridge has no extension support the query stays off and the row is not drawn.
 */
import { useQuery } from "@tanstack/react-query";
import { OWN_PAGES } from "@velmora/protocol/build";
import { desktopBridge } from "../../client/platform.ts";
import { Button } from "../../kit/button.tsx";
import { SettingRow } from "../setting-row.tsx";

/** Whether a browser is connected, and how to connect one. */
export function BrowserExtensionRow() {
  const { data: status } = useQuery({
    queryKey: ["desktop", "browser"],
    // The query library does not accept undefined as a result, so a missing bridge gives null
    // instead.
    queryFn: () => desktopBridge?.browserExtension.status() ?? null,
    enabled: Boolean(desktopBridge?.browserExtension),
    refetchInterval: 5_000,
  });
  if (!status) return null;

  // Undefined without a list and empty for an empty one; both are falsy, so the sentence about
  // other browsers is left out.
  const others = status.others?.map(({ browser }) => browser).join(" and ");
  // With "Chrome" as the browser and Firefox as the only other, it begins "Connected in Chrome,
  // and in Firefox: …". `||` makes an empty browser name read "your browser" as well.
  const connected = `Connected in ${status.browser || "your browser"}${others ? `, and in ${others}: Velmora works in the browser you used last, and a chat’s tabs stay where they are` : ""}`;
  // Returns a click handler, so calling it while rendering does not open the page yet.
  const open = (url: string) => () => desktopBridge?.openExternal(url);

  return (
    <SettingRow
      id="system.computerBrowser"
      stacked
      detail={status.connected && <p className="mt-1 text-sm text-secondary">{connected}</p>}
    >
      {!status.connected && (
        <div className="flex flex-col gap-2 text-sm text-secondary">
          <p>{status.problem ?? "Not connected."}</p>
          <p>
            Add Velmora for Chrome from the Chrome Web Store (in Chrome, Brave, Edge or Arc), or
            Velmora for Firefox from Firefox Add-ons. This row says Connected within a few seconds
            of adding it.
          </p>
          <p>
            While the extension is new, Chrome may say it is “not trusted by Enhanced Safe
            Browsing”. That is about its publisher having no track record yet: choose Continue to
            install.
          </p>
          <div className="flex flex-wrap gap-2">
            <Button size="sm" onClick={open(OWN_PAGES.chromeExtension)}>
              Open the Chrome Web Store
            </Button>
            <Button size="sm" onClick={open(OWN_PAGES.firefoxAddOn)}>
              Get Velmora for Firefox
            </Button>
            <Button size="sm" onClick={() => void desktopBridge?.browserExtension.reveal()}>
              Show the folder to load it by hand
            </Button>
          </div>
        </div>
      )}
    </SettingRow>
  );
}
