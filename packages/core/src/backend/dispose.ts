import type { Services } from "./services.ts";

type Step = (services: Services) => unknown;

/** Ends what the backend began, in this order: nothing may use what was closed before it. */
const steps: readonly Step[] = [
  ({ autoUpdate }) => autoUpdate?.stop(),
  ({ stopProviderWatch }) => stopProviderWatch(),
  ({ networkShare }) => networkShare.stop(),
  ({ dailyCleanup }) => dailyCleanup.dispose(),
  ({ temporaryChats }) => temporaryChats.dispose(),
  ({ openRouter }) => openRouter.cancel(),
  ({ chatGpt }) => chatGpt.dispose(),
  ({ copilot }) => copilot.cancel(),
  ({ claudeCode }) => claudeCode.close(),
  ({ shareHost }) => shareHost.close(),
  ({ sharedLinks }) => sharedLinks.close(),
  ({ deviceLinks }) => deviceLinks.closeAll(),
  ({ chat }) => chat.stopAll(),
  ({ coopHost }) => coopHost.shutdown(),
  ({ coopGateway }) => coopGateway.shutdown(),
  ({ memory }) => memory.dispose(),
  ({ terminals }) => terminals.closeAll(),
  ({ dictation }) => dictation.dispose(),
  ({ builtinSpeech }) => builtinSpeech?.dispose(),
  ({ connectors }) => connectors.close(),
  ({ personalConnectors }) => personalConnectors.close(),
  ({ workspaces }) => workspaces.dispose(),
];

/** They end with the process, and faster so. */
const watches: readonly Step[] = [
  ({ promptOverrides }) => promptOverrides.unwatch(),
  ({ stopExtensionWatch }) => stopExtensionWatch(),
  ({ settings }) => settings.unwatch(),
];

const lastSteps: readonly Step[] = [
  ({ connections }) => {
    for (const { rpc } of connections) rpc.close();
    connections.clear();
  },
  ({ audit }) => audit.idle(),
  ({ database }) => database.close(),
];

export interface DisposeOptions {
  /** The process is about to end. */
  readonly exiting?: boolean;
}

export async function dispose(
  services: Services,
  { exiting = false }: DisposeOptions = {},
): Promise<void> {
  const { logger } = services.platform;
  for (const step of [...steps, ...(exiting ? [] : watches), ...lastSteps]) {
    try {
      await step(services);
    } catch (error) {
      // What fails to end must not keep the rest from ending.
      logger.error("ending a part of the backend failed", error);
    }
  }
}
