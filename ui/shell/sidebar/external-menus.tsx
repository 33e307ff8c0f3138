/*
 * Provides menu entries that open pages outside the app, and two submenus made of them. Entries
 * name a destination by key, and the address is looked up in externalLinks on click, so addresses
 * are kept in one place.
 */
import { ArrowUpRight } from "lucide-react";
import type { ReactNode } from "react";
import { openExternal } from "../../client/open-external.ts";
import { Icon, type IconSource } from "../../kit/icon.tsx";
import { MenuItem, MenuSeparator } from "../../kit/menu.tsx";
import { Submenu } from "../../kit/submenu.tsx";
import { type ExternalLink, externalLinks } from "../external-links.ts";

export interface ExternalItemProps {
  /**
   * A key and not an address, so a misspelt destination fails to compile.
   */
  to: ExternalLink;
  icon?: IconSource;
  children: ReactNode;
}

/** An entry that opens a page outside the app. */
export function ExternalItem({ to, icon, children }: ExternalItemProps) {
  // The arrow takes the place where other entries show their shortcut, marking that this one
  // leaves the app.
  return (
    <MenuItem
      icon={icon}
      shortcut={<Icon icon={ArrowUpRight} className="size-3.5" />}
      onClick={() => openExternal(externalLinks[to])}
    >
      {children}
    </MenuItem>
  );
}

/**
 * Its entries have no icons of their own; the separator sets the page about all apps apart from
 * the single ones.
 */
export function AppsMenu({ icon }: { icon: IconSource }) {
  return (
    <Submenu icon={icon} label="Get the apps">
      <ExternalItem to="desktop">Desktop app</ExternalItem>
      <ExternalItem to="cli">Terminal app</ExternalItem>
      <ExternalItem to="server">Server</ExternalItem>
      <ExternalItem to="chrome">Velmora for Chrome</ExternalItem>
      <ExternalItem to="firefox">Velmora for Firefox</ExternalItem>
      <MenuSeparator />
      <ExternalItem to="apps">All the ways to use Velmora</ExternalItem>
    </Submenu>
  );
}

/**
 * The last label is the host taken from the site's address, so it follows a change of that
 * address. The address must be absolute, as new URL throws on anything else while rendering.
 */
export function LearnMoreMenu({ icon }: { icon: IconSource }) {
  return (
    <Submenu icon={icon} label="Learn more">
      <ExternalItem to="docs">Documentation</ExternalItem>
      <ExternalItem to="privacy">What leaves your machine</ExternalItem>
      <ExternalItem to="github">Source code</ExternalItem>
      <ExternalItem to="license">License</ExternalItem>
      <ExternalItem to="site">{new URL(externalLinks.site).host}</ExternalItem>
    </Submenu>
  );
}
