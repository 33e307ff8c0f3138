/*
 * Maps a preset's id to an icon and draws it in a tile. A missing id, or one without an entry
 * here, gets the plug.
 */
import {
  Cloud,
  Gamepad2,
  GitPullRequest,
  House,
  NotebookText,
  Plug,
  Search,
  SquareKanban,
} from "lucide-react";
import type { IconSource } from "../../../kit/icon.tsx";
import { IconTile } from "../../../kit/icon-tile.tsx";

/**
 * The keys must equal the preset ids exactly; a preset left out still works, with the plug.
 */
const icons: Readonly<Record<string, IconSource>> = {
  cloudflare: Cloud,
  github: GitPullRequest,
  notion: NotebookText,
  linear: SquareKanban,
  "brave-search": Search,
  "home-assistant": House,
  "roblox-studio": Gamepad2,
};

/** The icon of the service that a connector was set up for. */
export const connectorIcon = (presetId?: string): IconSource =>
  (presetId !== undefined && icons[presetId]) || Plug;

export function ConnectorIcon({ preset }: { preset?: string }) {
  return <IconTile icon={connectorIcon(preset)} className="size-7" />;
}
