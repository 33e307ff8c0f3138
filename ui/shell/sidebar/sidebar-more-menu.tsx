/*
 * A "More" row that unfolds a list of rarely used actions, each of which opens the settings, a
 * report dialog or one of four dialogs kept here. Each of those four has its own state: the row
 * calls `show`, and the dialog rendered below the list reads the same state. Two rows depend on
 * data: "What’s new" needs at least one note, and "Decide" needs decisions to be ready.
 */
import {
  Bug,
  ChartColumn,
  Ellipsis,
  Gift,
  Keyboard,
  Lightbulb,
  Scale,
  Settings,
} from "lucide-react";
import { useId, useState } from "react";
import { useDecisionsReady } from "../../client/decision-queries.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { Icon, type IconSource } from "../../kit/icon.tsx";
import { RowLead } from "../../session-list/row-lead.tsx";
import { sidebarRowClass } from "../../session-list/sidebar-row-class.ts";
import { DecideDialog } from "../decide-dialog.ts";
import { JoinCoopDialog } from "../join-coop-dialog.tsx";
import { LazyDialog } from "../lazy-dialog.tsx";
import { openReportDialog } from "../reports/open-report-dialog.ts";
import { ShortcutsDialog } from "../shortcuts-dialog.ts";
import { useWhatsNewNotes } from "../whats-new/use-whats-new-notes.ts";
import { WhatsNewDialog } from "../whats-new/whats-new-dialog.tsx";
import { CoopIcon } from "./nav-icons.ts";

/** What is needed now and then, behind one row. */
export function SidebarMoreMenu() {
  // Choosing a row doesn't fold the list; only the "More" button changes this.
  const [isOpen, setIsOpen] = useState(false);
  // Ties the button to its list for assistive technology. The button names the id only while the
  // list is rendered, since otherwise it would point at nothing.
  const listId = useId();
  const openSettings = useOpenSettings();
  const notes = useWhatsNewNotes();
  // Hides the row alone. The dialog below doesn't depend on it, so one that is already open isn't
  // unmounted if this turns false.
  const canDecide = useDecisionsReady();
  const shortcuts = useDialogState();
  const news = useDialogState();
  const joining = useDialogState();
  const deciding = useDialogState();
  // The dialogs stand beside the list and not in it, because folding unmounts the list and would
  // take an open dialog along.
  return (
    <>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={isOpen ? listId : undefined}
        onClick={() => setIsOpen(!isOpen)}
        className={sidebarRowClass()}
      >
        <RowLead>
          <Icon icon={Ellipsis} />
        </RowLead>
        <span className="flex-1">More</span>
        <DisclosureChevron open={isOpen} />
      </button>
      {isOpen && (
        <ul id={listId}>
          <MoreRow icon={Settings} label="Settings" onClick={() => openSettings()} />
          <MoreRow icon={ChartColumn} label="Usage" onClick={() => openSettings("usage")} />
          <MoreRow icon={Keyboard} label="Keyboard shortcuts" onClick={shortcuts.show} />
          {notes.length > 0 && <MoreRow icon={Gift} label="What’s new" onClick={news.show} />}
          <MoreRow icon={CoopIcon} label="Join a co-op session…" onClick={joining.show} />
          {canDecide && <MoreRow icon={Scale} label="Decide" onClick={deciding.show} />}
          <MoreRow icon={Bug} label="Report an issue" onClick={() => openReportDialog("issue")} />
          <MoreRow
            icon={Lightbulb}
            label="Request a feature"
            onClick={() => openReportDialog("feature")}
          />
        </ul>
      )}
      <LazyDialog state={shortcuts} dialog={ShortcutsDialog} />
      <LazyDialog state={deciding} dialog={DecideDialog} />
      <JoinCoopDialog open={joining.open} onOpenChange={joining.onOpenChange} />
      <WhatsNewDialog notes={notes} open={news.open} onOpenChange={news.onOpenChange} />
    </>
  );
}

interface MoreRowProps {
  icon: IconSource;
  label: string;
  /**
   * Called without the click event, or with one that the handler may ignore; nothing is expected
   * back.
   */
  onClick: () => void;
}

/**
 * Looks like a navigation row but is a button, since it starts an action and has no address of its
 * own. It is never marked as current.
 */
function MoreRow({ icon, label, onClick }: MoreRowProps) {
  return (
    <li>
      <button type="button" onClick={onClick} className={sidebarRowClass()}>
        <RowLead>
          <Icon icon={icon} />
        </RowLead>
        <span className="truncate">{label}</span>
      </button>
    </li>
  );
}
