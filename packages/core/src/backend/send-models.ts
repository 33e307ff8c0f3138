/*
 * Fetches the shared models once, then sends each picked client these plus the person's own, as
 * `modelsFor` shows them. The caller doesn't wait, and a failure is only logged.
 */
import { type Connection, isAnyone } from "./connection.ts";
import type { Services } from "./services.ts";
import { modelsFor } from "./shown-to.ts";

/** Sends the models that each client may use now, in the background. */
export function sendModels(
  { providers, broadcasts, platform }: Services,
  pick: (connection: Connection) => boolean = isAnyone,
): void {
  providers
    .listModels()
    .then((shared) => {
      broadcasts.emitToEach("models.changed", pick, (connection, { user }) =>
        modelsFor(connection, [...shared, ...providers.personalModels(user.id)]),
      );
    })
    .catch((error) => platform.logger.error("model update broadcast failed", error));
}
