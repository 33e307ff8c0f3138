/*
 * Shows the plugins of one browsed repository, each with an install button or a badge if it is
 * there already. Installing sends the repository's name with the plugin's, then has the installed
 * plugins fetched again. The badge isn't set here: it appears once the refreshed list comes back
 * through the installed property.
 */
import type { PluginSummary } from "@velmora/protocol/extensions";
import type { contract } from "@velmora/protocol/rpc/contract";
import type { CallResult } from "@velmora/protocol/rpc/jsonrpc";
import { Blocks } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { pluralCount } from "../../../client/plural-count.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { Badge } from "../../../kit/badge.tsx";
import { Button } from "../../../kit/button.tsx";
import { IconTile, SETTING_LIST_ROW_CLASS } from "../../../kit/icon-tile.tsx";
import { PluginLine } from "./plugin-line.tsx";
import { refreshPlugins } from "./plugin-queries.ts";

/** What a repository offers. */
export type Market = CallResult<typeof contract, "plugins.browse"> & { readonly repo: string };

interface MarketplaceListProps {
  market: Market;
  installed: readonly PluginSummary[];
}

export function MarketplaceList({ market, installed }: MarketplaceListProps) {
  // The name of the plugin being installed, or undefined. A single value is enough since only one
  // install runs at a time: its button shows as loading and the others are disabled.
  const [installing, setInstalling] = useState<string>();
  // An installed plugin's id has the form name@marketplace, so "lint" from a marketplace called
  // "tools" is looked up as "lint@tools". That uses the marketplace's own name, not its
  // repository, and a plugin of the same name from elsewhere doesn't count as installed.
  const ids = new Set(installed.map(({ id }) => id));
  // Takes the bare name, without the marketplace, as the repository sent along says where to find
  // it.
  const install = async (plugin: string) => {
    setInstalling(plugin);
    try {
      await rpcClient.call("plugins.install", { repo: market.repo, plugin });
      toast.success(`Installed ${plugin}.`);
    } catch (error) {
      toastError(error);
    }
    // These last steps also run after a failure, as the catch only shows a notice: the buttons are
    // freed, and the list is read again whatever the call got done.
    setInstalling(undefined);
    refreshPlugins();
  };
  return (
    <div>
      <p className="mb-2 text-sm text-muted">
        {pluralCount(market.plugins.length, "plugin")} in {market.name}
      </p>
      <ul aria-label={`Plugins in ${market.name}`}>
        {market.plugins.map((plugin) => {
          // The unsupported field doubles as flag and explanation: if it holds text, that is shown
          // under the plugin and the button is disabled.
          const { name, unsupported } = plugin;
          return (
            <li key={name} className={SETTING_LIST_ROW_CLASS}>
              <IconTile icon={Blocks} />
              <div className="min-w-0 flex-1">
                <p className="font-name wrap-anywhere">{name}</p>
                <PluginLine plugin={plugin} />
                {unsupported && <p className="text-sm text-muted">{unsupported}</p>}
              </div>
              {ids.has(`${name}@${market.name}`) ? (
                <Badge tone="success">Installed</Badge>
              ) : (
                <Button
                  size="sm"
                  aria-label={`Install ${name}`}
                  disabled={
                    Boolean(unsupported) || (installing !== undefined && installing !== name)
                  }
                  loading={installing === name}
                  onClick={() => install(name)}
                >
                  Install
                </Button>
              )}
            </li>
          );
        })}
      </ul>
    </div>
  );
}
