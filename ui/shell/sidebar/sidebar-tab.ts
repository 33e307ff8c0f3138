import type { Mode } from "@velmora/protocol/settings";

/** The side of the sidebar that a page belongs to: tasks stand beside the chats. */
export const sidebarTab = (tab: Mode): "chat" | "code" => (tab === "code" ? "code" : "chat");
