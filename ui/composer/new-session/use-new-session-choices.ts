/*
 * Keeps the menu's choices in local state and returns them in two shapes: `choices` for showing
 * and changing them, `start` for the request that makes the session. Nothing is sent from here.
 */
import { useState } from "react";
import { useMcpStatus } from "../../client/connector-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";
import type { AddMenuChoices } from "../add-menu/add-menu-choices.ts";
import { useChatImageModels } from "../add-menu/use-chat-image-models.ts";
import type { SessionStart } from "./use-session-starter.ts";

/** What the + menu offers before there is a session; the screen keeps it until it makes one. */
export function useNewSessionChoices() {
  const connectors = useMcpStatus();
  const { settings } = useSettings();
  const { offered } = useChatImageModels();
  // Lists the connectors that are switched off, so a newly added one is on by default.
  const [off, setOff] = useState<string[]>([]);
  const [research, setResearch] = useState(false);
  const [imageModel, setImageModel] = useState<string | null>(null);

  const choices: AddMenuChoices = {
    connectors: connectors && { list: connectors, off, onChange: setOff },
    ...(settings?.capabilities.webSearch.enabled && {
      research: { on: research, onChange: setResearch },
    }),
    ...(offered && { imageModel: { ref: imageModel, onChange: setImageModel } }),
  };
  // Holds only what departs from the defaults: untouched choices give an empty object, and turning
  // on research alone gives `{ research: true }`. The list is copied so that the receiver doesn't
  // share the state's array.
  const start: Partial<SessionStart> = {
    ...(off.length && { connectorsOff: [...off] }),
    ...(research && { research: true }),
    ...(imageModel && { imageModel }),
  };
  return { choices, start };
}
