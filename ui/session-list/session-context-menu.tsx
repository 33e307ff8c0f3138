/*
 * Builds a session's menu from entries that hold a key, a label and a function, so a click and a
 * key press run the same thing. Pinning, read state, archiving and forking call the server
 * straight from here. Renaming, making a group, leaving and deleting go to the caller's callbacks
 * instead.
 */
import { useRouter } from "@tanstack/react-router";
import type { SessionGroup, SessionSummary } from "@velmora/protocol/domain";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import {
  Archive,
  ArchiveRestore,
  GitFork,
  Mail,
  MailOpen,
  Pencil,
  Pin,
  PinOff,
} from "lucide-react";
import type { ComponentProps, KeyboardEvent } from "react";
import { rpcClient } from "../client/rpc-client.ts";
import { tabSessionRoutes } from "../client/tab-routes.ts";
import { toastError } from "../client/toast-error.ts";
import type { IconSource } from "../kit/icon.tsx";
import { MenuContent, MenuItem, MenuSeparator } from "../kit/menu.tsx";
import { isCoopGuest } from "./coop-badge.ts";
import { leaveEntry } from "./leave-entry.ts";
import { runMenuKey } from "./menu-keys.ts";
import { MoveToGroupMenu } from "./move-to-group-menu.tsx";
import { OpenInMenu } from "./open-in-menu.tsx";
import { changeSession, markSeen } from "./session-changes.ts";

export interface SessionContextMenuProps
  extends Pick<ComponentProps<typeof MenuContent>, "anchor" | "finalFocus"> {
  session: SessionSummary;
  /** The session's folder, if it is known. */
  workspace: WorkspaceSummary | undefined;
  groups: readonly SessionGroup[];
  onRename: () => void;
  onDelete: () => void;
  onNewGroup: () => void;
  /** Only guests leave. */
  onLeave: () => void;
  close: () => void;
}

interface Entry {
  readonly key: string;
  readonly label: string;
  readonly icon: IconSource;
  readonly run: () => void;
}

/** The menu of a task, or of a session in a folder. Each entry answers to its key. */
export function SessionContextMenu({
  session,
  workspace,
  groups,
  onRename,
  onDelete,
  onNewGroup,
  onLeave,
  close,
  ...popup
}: SessionContextMenuProps) {
  const router = useRouter();
  const { id, pinnedAt, archivedAt, finishedUnseen } = session;
  // The answer has to be awaited, since only it has the new session's id and the mode that decides
  // which route opens it. A failed call or navigation rejects the promise, and the entry that runs
  // this turns that into a toast.
  const fork = async () => {
    const made = await rpcClient.call("sessions.fork", { id });
    const params = { sessionId: made.id } as never;
    await router.navigate({ to: tabSessionRoutes[made.mode], params });
  };

  const pin: Entry = {
    key: "p",
    label: pinnedAt ? "Unpin" : "Pin",
    icon: pinnedAt ? PinOff : Pin,
    run: () => changeSession(session, { pinned: !pinnedAt }),
  };
  // The two directions are different calls: `markSeen` clears the mark, while setting it is an
  // ordinary update with `unread: true`.
  const read: Entry = {
    key: "u",
    label: finishedUnseen ? "Mark as read" : "Mark as unread",
    icon: finishedUnseen ? MailOpen : Mail,
    run: () => (finishedUnseen ? markSeen(session) : changeSession(session, { unread: true })),
  };
  const rename: Entry = { key: "r", label: "Rename", icon: Pencil, run: onRename };
  const forked: Entry = {
    key: "f",
    label: "Fork",
    icon: GitFork,
    run: () => void fork().catch(toastError),
  };
  const archive: Entry = {
    key: "a",
    label: archivedAt ? "Unarchive" : "Archive",
    icon: archivedAt ? ArchiveRestore : Archive,
    run: () => changeSession(session, { archived: !archivedAt }),
  };
  // The wording, the icon and the dialog come from one place, so they agree with each other.
  // Leaving and deleting share the key "d" because a session offers just one of them.
  const { label, icon, dialog } = leaveEntry(session);
  const leave: Entry = { key: "d", label, icon, run: dialog === "leave" ? onLeave : onDelete };

  // A co-op guest gets no "Fork". As the key table is built from this same list, "f" does nothing
  // for a guest either.
  const first = [pin, read, rename, ...(isCoopGuest(session) ? [] : [forked])];
  // Keys must differ within this list: `Object.fromEntries` keeps the last of two equal ones, so
  // the earlier entry would lose its key.
  const all = [...first, archive, leave];
  const onKeyDown = (event: KeyboardEvent) =>
    runMenuKey(event, Object.fromEntries(all.map(({ key, run }) => [key, run])), close);

  // The shortcut is upper case only for display; the table of keys holds the lower-case letter.
  const row = (entry: Entry, danger = false) => (
    <MenuItem
      key={entry.key}
      icon={entry.icon}
      shortcut={entry.key.toUpperCase()}
      danger={danger}
      onClick={entry.run}
    >
      {entry.label}
    </MenuItem>
  );
  return (
    <MenuContent {...popup} className="w-60" onKeyDown={onKeyDown}>
      <OpenInMenu session={session} workspace={workspace} close={close} />
      {first.map((entry) => row(entry))}
      <MenuSeparator />
      <MoveToGroupMenu session={session} groups={groups} onNewGroup={onNewGroup} close={close} />
      <MenuSeparator />
      {row(archive)}
      {row(leave, true)}
    </MenuContent>
  );
}
