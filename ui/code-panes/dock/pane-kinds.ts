import { surface } from "../../client/platform.ts";

/** In the order in which open panes are drawn. */
export const paneKinds = [
  "terminal",
  "diff",
  "browser",
  "files",
  "tasks",
  "plan",
  "artifact",
  "side",
] as const;
export type PaneId = (typeof paneKinds)[number];

export const paneTitles: Readonly<Record<PaneId, string>> = {
  terminal: "Terminal",
  diff: "Diff",
  browser: "Browser",
  files: "Files",
  tasks: "Background tasks",
  plan: "Plan",
  artifact: "Artifact",
  side: "Side chat",
};

/** Pages of the agent can only be shown by the desktop app. */
export const availablePaneKinds: readonly PaneId[] = paneKinds.filter(
  (kind) => kind !== "browser" || surface === "desktop",
);

/** What a guest of somebody else's session may open. */
export const guestPaneKinds: readonly PaneId[] = ["diff", "tasks", "plan", "artifact"];
