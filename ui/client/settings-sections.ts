/*
 * Defines the sections of the settings and decides which of them a person sees. Two lists, one for
 * everybody and one for admins, are joined into `SettingsSections` with their group added. The
 * visible ones are filtered from that at each call, since availability can change while the app
 * runs. Looking up a section by its id goes through the same filter, so an address can't open what
 * the list hides.
 */
import {
  Blocks,
  Bot,
  Brain,
  ChartNoAxesColumn,
  CircleHelp,
  CircleUser,
  Cloud,
  Code,
  Database,
  Folder,
  Gauge,
  History,
  Image,
  Keyboard,
  KeyRound,
  Laptop,
  type LucideIcon,
  MonitorCog,
  MousePointerClick,
  Network,
  Plug,
  Scale,
  Server,
  Settings,
  ShieldCheck,
  Sparkles,
  SquareTerminal,
  Users,
  Wrench,
  Zap,
} from "lucide-react";
import {
  auditLogAvailable,
  imageGenerationAvailable,
  sharedComputerAvailable,
  usageLimitsAvailable,
} from "./app-info.ts";
import { isLocalMode } from "./auth-flags.ts";
import { desktopBridge } from "./platform.ts";
import { decisionsConfigured } from "./settings-queries.ts";

export interface SettingsPageInfo {
  readonly id: string;
  readonly label: string;
  readonly icon: LucideIcon;
  readonly group: "Settings" | "Admin";
  /** Asked each time the list is shown. */
  readonly available?: () => boolean;
}

/**
 * The group is left out because it follows from the list that a section stands in.
 */
type Section = Omit<SettingsPageInfo, "group">;

const isNoGuest = () => !sharedComputerAvailable();
/**
 * True only when the app is neither in local mode nor on a shared computer.
 */
const isOwnServer = () => !isLocalMode() && isNoGuest();

/**
 * The first entry is also the fallback of `settingsSectionById`, which returns it unfiltered. It
 * therefore has to stay a section that everybody can see, without an `available` of its own.
 */
const own: readonly Section[] = [
  { id: "general", label: "General", icon: Settings },
  {
    id: "computer",
    label: "Computer use",
    icon: MousePointerClick,
    available: () => Boolean(desktopBridge?.computer),
  },
  {
    id: "connection",
    label: "Connection",
    icon: Network,
    available: () => Boolean(desktopBridge?.connection),
  },
  { id: "shortcuts", label: "Shortcuts", icon: Keyboard },
  { id: "account", label: "Account", icon: CircleUser },
  { id: "privacy", label: "Privacy", icon: ShieldCheck },
  { id: "memory", label: "Memory", icon: Brain },
  { id: "usage", label: "Usage", icon: ChartNoAxesColumn },
  { id: "code", label: "Code", icon: Code },
  { id: "folders", label: "Folders", icon: Folder },
  { id: "cloud", label: "Cloud", icon: Cloud },
  { id: "personal-models", label: "Your models", icon: Laptop, available: isOwnServer },
  { id: "skills", label: "Skills", icon: Sparkles },
  { id: "system", label: "System", icon: MonitorCog, available: () => Boolean(desktopBridge) },
  { id: "help", label: "Help & feedback", icon: CircleHelp },
];

/**
 * Ids must be unique across both lists, as the lookup ignores the group. Both have a section
 * labelled "Code", told apart as `code` and `admin-code`.
 */
const admin: readonly Section[] = [
  { id: "providers", label: "Providers", icon: Database },
  { id: "image-providers", label: "Media", icon: Image, available: imageGenerationAvailable },
  { id: "models", label: "Models", icon: Bot },
  { id: "decisions", label: "Decision models", icon: Scale, available: decisionsConfigured },
  { id: "capabilities", label: "Capabilities", icon: Zap },
  { id: "admin-code", label: "Code", icon: SquareTerminal },
  { id: "connectors", label: "Connectors", icon: Plug },
  { id: "plugins", label: "Plugins", icon: Blocks },
  { id: "secrets", label: "Keys & secrets", icon: KeyRound },
  { id: "users", label: "Users", icon: Users, available: isNoGuest },
  {
    id: "limits",
    label: "Limits",
    icon: Gauge,
    available: () => isOwnServer() && usageLimitsAvailable(),
  },
  { id: "server", label: "Server", icon: Server },
  { id: "activity", label: "Activity", icon: History, available: auditLogAvailable },
  { id: "developer", label: "Developer", icon: Wrench },
];

/** Every section, in the order in which they are listed. */
export const SettingsSections: readonly SettingsPageInfo[] = [
  ...own.map((section) => ({ ...section, group: "Settings" as const })),
  ...admin.map((section) => ({ ...section, group: "Admin" as const })),
];

export function visibleSettingsSections(isAdmin: boolean): SettingsPageInfo[] {
  // The group is checked first, so an admin section's `available` isn't even called for other
  // people. A section without that function counts as available.
  return SettingsSections.filter(
    ({ group, available }) => (isAdmin || group === "Settings") && (available?.() ?? true),
  );
}

/** The section of an address; the first one when the person can't see it. */
export function settingsSectionById(id: string, isAdmin: boolean): SettingsPageInfo {
  // Searches the visible sections only: for somebody who is no admin, `users` ends at `general`,
  // just as an unknown or empty id does.
  const found = visibleSettingsSections(isAdmin).find((section) => section.id === id);
  return found ?? (SettingsSections[0] as SettingsPageInfo);
}
