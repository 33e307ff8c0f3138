import { resumeSharing } from "./areas/provider-sharing.ts";
import { resumeCoop } from "./coop/coop-host.ts";
import { syncProviders } from "./events.ts";
import type { Services } from "./services.ts";

type Step = (services: Services) => unknown;

/**
 * What happens in this order once everything is built, before anybody connects. Each step that takes
 * time is waited for, and none may ask the desktop shell for something: it is only listened to
 * afterwards.
 */
const steps: readonly Step[] = [
  ({ dailyCleanup }) => dailyCleanup.start(),
  // Turns that the last end of the backend cut off.
  async ({ sessions, chat }) => chat.cutOff(await sessions.markRunningAsInterrupted()),
  ({ temporaryChats }) => temporaryChats.start(),
  ({ accounts }) => accounts.prune(),
  ({ memory }) => memory.catchUp(),
  syncProviders,
  ({ promptOverrides }) => promptOverrides.watch(),
  resumeSharing,
  resumeCoop,
  ({ coopGateway }) => coopGateway.resume(),
  ({ autoUpdate }) => autoUpdate?.start(),
];

export async function start(services: Services): Promise<void> {
  for (const step of steps) await step(services);
}
