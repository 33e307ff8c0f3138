/*
 * Renders a radio menu that joins the saved SSH connections with hosts known only from folders,
 * and hands the picked host to the caller.
 */
import type { SshConnectionView } from "@velmora/protocol/ssh";
import { MenuItem, MenuRadioGroup, MenuRadioItem } from "../../kit/menu.tsx";
import { environmentIcons } from "./environments.ts";

export interface SshHostSubmenuProps {
  /** The hosts of the person's folders. */
  known: readonly string[];
  connections: readonly SshConnectionView[];
  current: string | null;
  onPick: (host: string) => void;
}

/** The SSH hosts that the person saved or has folders on, as items of a menu. */
export function SshHostSubmenu({ known, connections, current, onPick }: SshHostSubmenuProps) {
  const saved = new Set(connections.map(({ host }) => host));
  // A host that is both saved and on a folder is listed once, as the saved connection: with
  // folders on a, b and b and a connection for a, only b is left here.
  const unsaved = [...new Set(known)].filter((host) => !saved.has(host));
  // An unsaved host has no other name, so the host fills both fields, and its item then shows no
  // description.
  const entries = [...connections, ...unsaved.map((host) => ({ host, name: host }))];
  if (entries.length === 0) return <MenuItem disabled>No SSH connections yet</MenuItem>;
  return (
    <MenuRadioGroup value={current}>
      {entries.map(({ host, name }) => (
        <MenuRadioItem
          key={host}
          value={host}
          icon={environmentIcons.ssh}
          description={name === host ? undefined : host}
          onClick={() => onPick(host)}
        >
          {name}
        </MenuRadioItem>
      ))}
    </MenuRadioGroup>
  );
}
