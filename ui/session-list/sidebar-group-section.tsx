/*
 * Draws one section of the sidebar: a heading with its controls, then the rows. Only a person's
 * own group can be folded, and the fold is kept on the server. Pressing the heading therefore just
 * sends the change, and the section follows when the group arrives with its new value. While
 * folded, its rows aren't drawn at all.
 */
import { useNavigate } from "@tanstack/react-router";
import type { Mode } from "@velmora/protocol/settings";
import { Plus } from "lucide-react";
import type { ReactNode } from "react";
import { rpcClient } from "../client/rpc-client.ts";
import { tabHomeRoutes } from "../client/tab-routes.ts";
import { toastError } from "../client/toast-error.ts";
import { DisclosureChevron } from "../kit/disclosure-chevron.tsx";
import { GroupOptions } from "./group-options.tsx";
import { HeaderButton } from "./header-button.tsx";
import { SectionHeader } from "./section-header.tsx";
import { SessionRows } from "./session-rows.tsx";
import type { SidebarSection } from "./sidebar-grouping.ts";
import { StatusSessionRow } from "./status-session-row.tsx";

export interface SidebarGroupSectionProps {
  group: SidebarSection;
  mode: Mode;
  /** What the list's entries are called. */
  noun: string;
  /** Further controls in its heading. */
  children?: ReactNode;
}

export function SidebarGroupSection({ group, mode, noun, children }: SidebarGroupSectionProps) {
  const { label, sessions, start, workspace, custom } = group;
  const navigate = useNavigate();
  // Completes the label of the plus button: with the noun "task", the folder "shop" gives "New
  // task in shop", and a section with neither a folder nor a group gives "New task with no
  // folder".
  const place = workspace || custom ? `in ${label}` : "with no folder";
  // Without a group of the person's own, `collapsed` is undefined and the section counts as open.
  const isOpen = !custom?.collapsed;
  // Sends the opposite of the value last drawn. Nothing changes locally, so after a failure the
  // section stays as it was and a toast tells why.
  const toggle = ({ id, collapsed }: NonNullable<typeof custom>) =>
    void rpcClient.call("groups.update", { id, collapsed: !collapsed }).catch(toastError);

  // Other sections have a plain label, as there is no group to store a fold on.
  const heading = custom ? (
    <button
      type="button"
      aria-expanded={isOpen}
      onClick={() => toggle(custom)}
      className="flex max-w-full items-center gap-1 rounded-xs hover:text-primary"
    >
      <span className="truncate">{label}</span>
      <DisclosureChevron open={isOpen} className="size-3" />
    </button>
  ) : (
    label
  );
  return (
    <section aria-label={label}>
      <SectionHeader label={heading}>
        {start && (
          <HeaderButton
            icon={Plus}
            label={`New ${noun} ${place}`}
            onClick={() => void navigate({ to: tabHomeRoutes[mode], search: start as never })}
          />
        )}
        {custom && <GroupOptions group={custom} noun={noun} />}
        {children}
      </SectionHeader>
      {isOpen && (
        <SessionRows sessions={sessions}>
          {(session) => <StatusSessionRow key={session.id} session={session} />}
        </SessionRows>
      )}
      {isOpen && custom && sessions.length === 0 && (
        <p className="px-2 py-1.5 text-sm text-muted">No {noun}s in this group.</p>
      )}
    </section>
  );
}
