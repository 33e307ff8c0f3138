import type { Logger } from "./backend-platform.ts";
import type { Services } from "./services.ts";

type Step = (services: Services) => unknown;

/** Ends what the backend began, in this order: nothing may use what was closed before it. */
const steps: readonly Step[] = [
  ({ deviceLinks }) => deviceLinks.close(),
  ({ chat }) => chat.dispose(),
  ({ terminals }) => terminals.close(),
  ({ promptOverrides }) => promptOverrides.unwatch(),
  ({ settings }) => settings.unwatch(),
  ({ connections }) => {
    for (const { rpc } of connections) rpc.close();
    connections.clear();
  },
  ({ audit }) => audit.idle(),
  ({ database }) => database.close(),
];

export async function dispose(services: Services): Promise<void> {
  for (const step of steps) await runLogged(step, services, services.platform.logger);
}

/** What fails to end must not keep the rest from ending. */
async function runLogged(step: Step, services: Services, logger: Logger): Promise<void> {
  try {
    await step(services);
  } catch (error) {
    logger.error("ending a part of the backend failed", error);
  }
}
