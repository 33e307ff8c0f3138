/*
 * Draws one installed plugin with what it contains and the controls to switch it on or off and to
 * uninstall it. Both changes go through act, which shows failures and then reads the plugins
 * again, so the row always ends up following the server's list. What is offered depends on
 * readOnly, on where the plugin came from and on whether it lives on a device.
 */
import type { PluginSummary } from "@velmora/protocol/extensions";
import { Blocks, Trash2 } from "lucide-react";
import { useState } from "react";
import { pluralCount } from "../../../client/plural-count.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Badge } from "../../../kit/badge.tsx";
import { classNames } from "../../../kit/class-names.ts";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";
import { DisclosureChevron } from "../../../kit/disclosure-chevron.tsx";
import { IconButton } from "../../../kit/icon-button.tsx";
import { IconTile } from "../../../kit/icon-tile.tsx";
import { Switch } from "../../../kit/switch.tsx";
import { PluginLine } from "./plugin-line.tsx";
import { enablePlugin, refreshPlugins } from "./plugin-queries.ts";

/**
 * The kind is both the field of PluginSummary to read and the React key. The order here is the
 * order in the summary line and in the opened details.
 */
const PLUGIN_CONTENT_KINDS = [
  { kind: "skills", title: "Skills", noun: "skill" },
  { kind: "commands", title: "Commands", noun: "command" },
  { kind: "agents", title: "Agents", noun: "agent" },
] as const;

/**
 * readOnly doesn't take away every control: a plugin with a device keeps its switch, because
 * enablePlugin stores that choice in the person's own preferences. Uninstalling needs readOnly to
 * be off and the source to be "velmora", so plugins from other sources can be switched here but
 * not removed.
 */
export function PluginRow({ plugin, readOnly }: { plugin: PluginSummary; readOnly: boolean }) {
  const { id, name, source, enabled, device } = plugin;
  // Used only if there is something to open: a plugin without skills, commands or agents gets a
  // plain line in place of the button.
  const [isOpen, setIsOpen] = useState(false);
  const removing = useDialogState();
  // Kinds without entries are left out of both the summary and the details. With two skills, no
  // commands and one agent, only skills and agents remain.
  const kinds = PLUGIN_CONTENT_KINDS.filter(({ kind }) => plugin[kind].length > 0);
  // Either a class or false, and both classNames and PluginLine take false as no class. It fades
  // the name and the description but not the switch, which has to look usable for turning the
  // plugin on again.
  const dimmed = !enabled && "opacity-60";

  // Takes a function instead of a promise, so that the call starts in here and its failure is
  // caught in the same place.
  const act = async (action: () => Promise<unknown>) => {
    // The catch turns a failure into a notice and lets the next step run. That step matters most
    // after a failed switch: enablePlugin has already changed the cached state, and only reading
    // the list again puts it right.
    await action().catch(toastError);
    refreshPlugins();
  };
  return (
    <li className="framed-row px-3.5 py-2.5">
      <div className="flex min-w-0 items-center gap-3">
        <IconTile icon={Blocks} />
        <div className="min-w-0 flex-1">
          <div
            className={classNames("flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1", dimmed)}
          >
            <span className="font-name wrap-anywhere">{name}</span>
            {source === "claude-code" && <Badge>Claude Code</Badge>}
            {device && <Badge>From {device}</Badge>}
            {readOnly && !device && !enabled && <Badge>Off</Badge>}
          </div>
          <PluginLine plugin={plugin} className={dimmed} />
          {kinds.length > 0 ? (
            <button
              type="button"
              aria-expanded={isOpen}
              onClick={() => setIsOpen(!isOpen)}
              className="mt-0.5 -ml-1 inline-flex items-center gap-0.5 rounded-xs text-sm text-secondary hover:text-primary"
            >
              <DisclosureChevron open={isOpen} />
              {kinds.map(({ kind, noun }) => pluralCount(plugin[kind].length, noun)).join(" · ")}
            </button>
          ) : (
            <p className="mt-0.5 text-sm text-muted">No skills, commands or agents</p>
          )}
        </div>
        {!readOnly && source === "velmora" && (
          <IconButton icon={Trash2} label={`Uninstall ${name}`} onClick={removing.show} />
        )}
        {(!readOnly || device) && (
          <Switch
            aria-label={`Enable ${name}`}
            checked={enabled}
            onCheckedChange={(on) => act(() => enablePlugin(plugin, on))}
          />
        )}
      </div>
      {isOpen && (
        <div className="mt-2 flex flex-col gap-2 pl-11">
          {kinds.map(({ kind, title }) => (
            <div key={kind}>
              <p className="text-sm text-muted">{title}</p>
              <ul aria-label={`${title} in ${name}`} className="mt-1 flex flex-wrap gap-1">
                {plugin[kind].map((item) => (
                  <li
                    key={item}
                    className="rounded-xs bg-badge-bg px-1.5 py-0.5 font-mono text-xs wrap-anywhere text-secondary"
                  >
                    {item}
                  </li>
                ))}
              </ul>
            </div>
          ))}
        </div>
      )}
      <ConfirmDialog
        open={removing.open}
        onOpenChange={removing.onOpenChange}
        title={`Uninstall ${name}?`}
        description="Its skills, commands and agents leave every session, and its files are deleted. You can install it again from its marketplace."
        confirmLabel="Uninstall"
        onConfirm={() => act(() => rpcClient.call("plugins.uninstall", { id }))}
      />
    </li>
  );
}
