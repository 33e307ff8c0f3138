/*
 * Sends each picked client a list made of the shared models and the person's own, passed through
 * modelsFor or imageModelsFor. Both kinds of list share one queue, so a round reads its models
 * only when its turn comes. Callers get nothing back, and a round that fails ends in the log.
 */
import type { ImageModelInfo } from "@velmora/protocol/images";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { ModelInfo } from "@velmora/protocol/models";
import type { Services } from "../services.ts";
import { type Connection, isAnyone } from "./connection.ts";
import { imageModelsFor, modelsFor } from "./shown-to.ts";

type Audience = (connection: Connection) => boolean;

/** Sends clients the models that they may use now. */
export class ModelBroadcasts {
  readonly #services: Services;
  /** One round after another: an older list must never arrive after a newer one. */
  readonly #rounds = new KeyedQueue<"models">();

  constructor(services: Services) {
    this.#services = services;
  }

  sendModels(pick: Audience = isAnyone): void {
    this.#inTurn("model update broadcast failed", async () => {
      const { providers, broadcasts } = this.#services;
      const shared = await providers.listModels();
      // Made anew in each round, so that a person's list from an earlier round is not sent again.
      const personal = remembered<ModelInfo[]>((userId) => providers.personalModels(userId));
      broadcasts.emitToEach("models.changed", pick, (connection, { user }) =>
        modelsFor(connection, [...shared, ...personal(user.id)]),
      );
    });
  }

  sendImageModels(pick: Audience = isAnyone): void {
    this.#inTurn("image model update broadcast failed", async () => {
      const { media, broadcasts } = this.#services;
      const shared = await media.listModels();
      const personal = remembered<ImageModelInfo[]>((userId) => media.personalModels(userId));
      broadcasts.emitToEach("imageModels.changed", pick, (connection, { user }) =>
        imageModelsFor(connection, [...shared, ...personal(user.id)]),
      );
    });
  }

  /**
   * Handles the failure here because the senders return void, which leaves their callers no
   * promise to catch.
   */
  #inTurn(failure: string, round: () => Promise<void>): void {
    this.#rounds
      .run("models", round)
      .catch((error) => this.#services.platform.logger.error(failure, error));
  }
}

/** Asks once for each person, however many windows they have. */
function remembered<Answer>(ask: (userId: string) => Answer): (userId: string) => Answer {
  const answers = new Map<string, Answer>();
  return (userId) => {
    // An empty list is kept and not asked for again; only null or undefined would be.
    const answer = answers.get(userId) ?? ask(userId);
    answers.set(userId, answer);
    return answer;
  };
}
