/*
 * Builds the + menu's choices for an existing session from the connector status, the settings and
 * the image models on offer. Each choice pairs the session's stored value with a callback that
 * sends just the changed field through sessions.update. No value is kept here, so a change shows
 * once the session passed in carries it.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { useMcpStatus } from "../../client/connector-queries.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { toastError } from "../../client/toast-error.ts";
import type { AddMenuChoices } from "../../composer/add-menu/add-menu-choices.ts";
import { useChatImageModels } from "../../composer/add-menu/use-chat-image-models.ts";

/** What the + menu changes of a session, from its next turn on. */
export function useSessionChoices(session: SessionSummary | null): AddMenuChoices {
  const connectors = useMcpStatus();
  const { settings } = useSettings();
  const { offered } = useChatImageModels();
  // The hooks above run before this return, because React needs the same hooks in the same order
  // at every render, also while the session is null.
  if (!session) return {};
  const { id, connectorsOff, research, imageModel } = session;
  const update = (change: {
    connectorsOff?: string[];
    research?: boolean;
    imageModel?: string | null;
  }) => {
    rpcClient.call("sessions.update", { id, ...change }).catch(toastError);
  };
  return {
    connectors: connectors && {
      list: connectors,
      off: connectorsOff,
      onChange: (off) => update({ connectorsOff: off }),
    },
    ...(settings?.capabilities.webSearch.enabled && {
      research: { on: research, onChange: (on) => update({ research: on }) },
    }),
    ...(offered && {
      imageModel: {
        ref: imageModel ?? null,
        onChange: (ref) => update({ imageModel: ref }),
      },
    }),
  };
}
