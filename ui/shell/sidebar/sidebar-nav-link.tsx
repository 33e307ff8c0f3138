/*
 * A sidebar row that links to a page and marks itself while that page, or by default one below it,
 * is open.
 */
import { Link, useLocation } from "@tanstack/react-router";
import type { MouseEvent, ReactNode } from "react";
import { Icon, type IconSource } from "../../kit/icon.tsx";
import { RowLead } from "../../session-list/row-lead.tsx";
import { sidebarRowClass } from "../../session-list/sidebar-row-class.ts";

export interface SidebarNavLinkProps {
  to: string;
  /**
   * Not part of the match: links with the same path and different search are marked together.
   */
  search?: Readonly<Record<string, string>>;
  icon: IconSource;
  /** The pages below it aren't its own. */
  exact?: boolean;
  /**
   * Runs before the router acts, so calling `preventDefault` here stops the navigation.
   */
  onClick?: (event: MouseEvent) => void;
  children: ReactNode;
}

export function SidebarNavLink({
  to,
  search,
  icon,
  exact = false,
  onClick,
  children,
}: SidebarNavLinkProps) {
  // The added slash keeps the match to whole path segments: `/projects` covers `/projects/7` but
  // not `/projects-old`.
  const isCurrent = useLocation({
    select: ({ pathname }) => pathname === to || (!exact && pathname.startsWith(`${to}/`)),
  });
  return (
    <Link
      to={to}
      search={search as never}
      onClick={onClick}
      aria-current={isCurrent ? "page" : undefined}
      className={sidebarRowClass(isCurrent)}
    >
      <RowLead>
        <Icon icon={icon} />
      </RowLead>
      <span className="truncate">{children}</span>
    </Link>
  );
}
