import type { SessionSummary } from "@velmora/protocol/domain";
import type { EffortOptions } from "@velmora/protocol/effort";
import { defaultModelFor, type SettingsSchema } from "@velmora/protocol/settings";
import { ModelHiddenError } from "../../providers/model-unavailable.ts";
import { firstUsableModel } from "../../providers/usable-model.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { ModelSource, ResolvedModel } from "../ports.ts";
import { isMergedChat } from "./session-kinds.ts";
import { isSideChat } from "./side-chat.ts";

export interface SessionModelsDeps {
  readonly repo: Pick<SessionRepo, "getRow" | "update">;
  readonly settings: () => SettingsSchema;
  readonly models: ModelSource;
  readonly addContextMessage: (sessionId: string, text: string) => Promise<void>;
  readonly sessionChanged: (summary: SessionSummary) => void;
}

/** Chooses the model that answers a session, and what it may be asked to do. */
export class SessionModels {
  readonly #deps: SessionModelsDeps;

  constructor(deps: SessionModelsDeps) {
    this.#deps = deps;
  }

  /** Cowork and Chat are one, so they also begin on the same model. */
  readonly defaultModel = (session: SessionRow): string | null =>
    defaultModelFor(this.#deps.settings(), isMergedChat(session) ? "chat" : session.mode) ?? null;

  readonly modelRef = async (session: SessionRow): Promise<string | null> => {
    const main =
      isSideChat(session) && session.parentSessionId
        ? await this.#deps.repo.getRow(session.parentSessionId)
        : undefined;
    const chosen = main ?? session;
    return (
      chosen.model ??
      this.defaultModel(chosen) ??
      (await this.#deps.models.firstAvailable()) ??
      null
    );
  };

  /**
   * A session whose model an admin hid goes on with another one. The model is told so by a hidden
   * note, or by the caller when it hands in a list for such notes.
   */
  readonly resolveSessionModel = async (
    session: SessionRow,
    ref: string,
    notes?: string[],
    userId: string | null = session.userId,
  ): Promise<ResolvedModel> => {
    const { repo, models, addContextMessage, sessionChanged } = this.#deps;
    try {
      return await models.resolve(ref, userId);
    } catch (error) {
      if (!(error instanceof ModelHiddenError)) throw error;
      const refs = [this.defaultModel(session), await models.firstAvailable()];
      const fallback = await firstUsableModel(models, refs, session.userId);
      if (!fallback) throw error;

      const { info } = fallback;
      sessionChanged(await repo.update(session.id, { model: info.ref }));
      const note = `The model "${ref}" is no longer available to you, so this conversation continues on ${info.displayName} (${info.ref}). Choose another model in the model menu if you prefer.`;
      if (notes) notes.push(note);
      else await addContextMessage(session.id, note);
      return fallback;
    }
  };

  readonly effortOptions = (session: SessionRow): EffortOptions => ({
    ultracode: session.parentSessionId === null && this.#deps.settings().ultracode.enabled,
    thinking: session.overrides.thinking !== false,
  });
}
