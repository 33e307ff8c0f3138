/*
 * Picks the model to show for a session: the one that the co-op view gives, otherwise the listed
 * model whose ref the session stores, and undefined while neither is found.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { useModels } from "../../client/model-queries.ts";
import type { CoopView } from "../../conversation/coop/coop-view.ts";
import { useGuestModel } from "../../conversation/coop/guest-composer.ts";

/** The model that answers this person in a session. */
export function useSessionModel(session: SessionSummary | null, coop: CoopView) {
  const { data: models } = useModels();
  const own = useGuestModel(coop);
  return own ?? models?.find(({ ref }) => ref === session?.model);
}
