import type { ModelInfo } from "@velmora/protocol/models";
import { useModels } from "../../client/model-queries.ts";
import type { CoopView } from "./coop-view.ts";

/** What stands in place of the message box for people who may not write. */
export function coopReadOnlyNotice(coop: CoopView): string | null {
  if (!coop.shared || coop.isHost) return null;
  if (coop.ended)
    return coop.state?.settings.guestsKeepCopy
      ? "Co-op ended. Your copy is in your sidebar."
      : "Co-op ended.";
  return coop.role === "viewer" ? `You’re watching. ${coop.hostName} decides who can chat.` : null;
}

/** The model of their own with which a guest is answered. */
export function useGuestModel(coop: CoopView): ModelInfo | undefined {
  const { data: models = [] } = useModels();
  const me = coop.people.find(({ id }) => id === coop.me);
  if (!coop.shared || coop.isHost || me?.models !== "own") return undefined;
  return models.find(({ ref }) => ref === me.model);
}

export function guestContextNote(
  coop: CoopView,
  model: ModelInfo | undefined,
  usedTokens: number | null | undefined,
): string | undefined {
  if (coop.isHost || !model || !usedTokens || usedTokens <= model.contextLength) return undefined;
  return "Your model sees the newest part of the conversation.";
}

/** The other commands change the session, which is the host's. */
export function guestSlashCommands<Command extends { readonly name: string }>(
  coop: CoopView,
  commands: readonly Command[],
): readonly Command[] {
  if (!coop.shared || coop.isHost) return commands;
  return commands.filter(({ name }) => name === "clear" || name === "model");
}
