/*
 * Draws an icon tile that shows a cloud for the provider types in the list below and a server for
 * any other type, with the children inside.
 */
import type { ProviderType } from "@velmora/protocol/models";
import { Cloud, Server } from "lucide-react";
import type { ReactNode } from "react";
import { IconTile } from "../../../kit/icon-tile.tsx";

const hosted: readonly ProviderType[] = [
  "anthropic",
  "openai",
  "chatgpt",
  "copilot",
  "claude-code",
  "mistral",
  "mistral-vibe",
];

export function ProviderTypeIcon({ type, children }: { type: ProviderType; children?: ReactNode }) {
  return <IconTile icon={hosted.includes(type) ? Cloud : Server}>{children}</IconTile>;
}
