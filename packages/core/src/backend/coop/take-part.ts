/** What the people in a shared session do there, wherever they are. */
import type { CoopState, ModelsChoice } from "@velmora/protocol/coop";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { CoopParticipant } from "../../agent/ports.ts";
import { coopState } from "../../coop/people/coop-state.ts";
import type { Services } from "../services.ts";

/** The session as this person sees it; null when it isn't shared. */
export function seenBy(
  { coop, coopHost, platform, providers }: Services,
  sessionId: string,
  viewer: CoopParticipant,
): Promise<CoopState | null> {
  const modelsOf = async (userId: string) => {
    const models = await providers.listModels(userId);
    return models
      .filter(({ hidden, available }) => !hidden && available !== false)
      .map(({ ref, displayName }) => ({ ref, displayName }));
  };
  const onServer = platform.surface === "web";
  return coopState({ coop, relay: coopHost, onServer, modelsOf }, sessionId, viewer);
}

/** The same after a change: the person's place is read anew. */
export async function stateAfter(
  services: Services,
  sessionId: string,
  { id }: Pick<CoopParticipant, "id">,
): Promise<CoopState> {
  const viewer = services.coop.participant(sessionId, id);
  const state = viewer && (await seenBy(services, sessionId, viewer));
  if (!state) throw appError("not_found", "Co-op isn’t on for this session.");
  return state;
}

export function chooseModels(
  services: Services,
  sessionId: string,
  by: CoopParticipant,
  { models, model }: { readonly models: ModelsChoice; readonly model: string | null },
): Promise<CoopState> {
  services.coop.setModels(sessionId, by.id, models, model);
  return stateAfter(services, sessionId, by);
}

/** Lets the person's model review the agent's edits, in place of anybody else's, or no more. */
export function navigate(
  services: Services,
  sessionId: string,
  { id, role, models }: CoopParticipant,
  on: boolean,
): Promise<CoopState> {
  const { coop } = services;
  const { shareModels, allowGuestModels, navigator } = coop.settings(sessionId);
  if (on && role !== "host") {
    if (models === "host" && !shareModels) {
      throw appError(
        "invalid_request",
        "The host doesn’t share their models: choose one of your own first.",
      );
    }
    if (models === "own" && !allowGuestModels) {
      throw appError(
        "invalid_request",
        "The host hasn’t agreed to send this session to guests’ own models.",
      );
    }
  }
  if (on || navigator === id) coop.changeSettings(sessionId, { navigator: on ? id : null });
  return stateAfter(services, sessionId, { id });
}
