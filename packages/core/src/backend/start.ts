import type { Services } from "./services.ts";

/**
 * What happens once everything is built and before anybody connects. Nothing that is awaited here
 * may ask the desktop shell for something: it is only listened to afterwards.
 */
export async function start(services: Services): Promise<void> {
  const { sessions, accounts, promptOverrides } = services;
  await sessions.markRunningAsInterrupted();
  accounts.prune();
  promptOverrides.watch();
}
