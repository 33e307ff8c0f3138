/*
 * Builds the entries of the palette, each pairing a label and icon with a function to run. The
 * hook gathers callbacks from client hooks, takes two more from its caller for dialogs that must
 * outlive the palette, and words the first entry by the current tab. Deciding and locking are
 * offered under a condition, and both report entries go through `openReportDialog`.
 */
import {
  Bug,
  Lightbulb,
  Lock,
  MessageCircleDashed,
  Plus,
  Scale,
  Settings,
  Users,
} from "lucide-react";
import { useDecisionsReady } from "../../client/decision-queries.ts";
import { useLockNow, useScreenLockStatus } from "../../client/screen-lock.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { useCurrentTab, useGoToTabHome, useNewTemporaryChat } from "../../client/tab-routes.ts";
import type { IconSource } from "../../kit/icon.tsx";
import { openReportDialog } from "../reports/open-report-dialog.ts";

interface PaletteAction {
  readonly id: string;
  readonly label: string;
  readonly icon: IconSource;
  readonly run: () => void;
}

/**
 * Looked up by the current tab, so on `work` the first entry reads "New Cowork task".
 */
const newLabels = { chat: "New chat", work: "New Cowork task", code: "New session" } as const;

/** The dialogs that stay when the palette closes. */
interface PaletteDialogs {
  readonly join: () => void;
  readonly decide: () => void;
}

export function usePaletteActions({ join, decide }: PaletteDialogs): readonly PaletteAction[] {
  const tab = useCurrentTab();
  const newChat = useGoToTabHome();
  const newTemporaryChat = useNewTemporaryChat();
  const openSettings = useOpenSettings();
  const lockNow = useLockNow(openSettings);
  // An undefined status counts as not enabled, so the lock entry stays out until a status says
  // otherwise.
  const canLock = useScreenLockStatus()?.enabled ?? false;
  const canDecide = useDecisionsReady();
  const temporary = { icon: MessageCircleDashed, run: newTemporaryChat };
  // The caller gets the entries in this order; a condition that fails spreads an empty array and
  // leaves no gap.
  return [
    { id: "new-chat", label: newLabels[tab], icon: Plus, run: newChat },
    { id: "new-temporary-chat", label: "New temporary chat", ...temporary },
    { id: "join-coop", label: "Join a co-op session…", icon: Users, run: join },
    ...(canDecide ? [{ id: "decide", label: "Decide", icon: Scale, run: decide }] : []),
    { id: "settings", label: "Settings", icon: Settings, run: () => openSettings() },
    {
      id: "report-issue",
      label: "Report an issue…",
      icon: Bug,
      run: () => openReportDialog("issue"),
    },
    {
      id: "request-feature",
      label: "Request a feature…",
      icon: Lightbulb,
      run: () => openReportDialog("feature"),
    },
    ...(canLock ? [{ id: "lock", label: "Lock Velmora", icon: Lock, run: lockNow }] : []),
  ];
}
