/*
 * Answers calls about the screen lock and leaves the work itself to screenLock. Calls that may
 * alter the state go through change, which announces the result once the work is done. Both
 * wrappers ask localOnly first, while lock.status skips it and so answers on a server too.
 */
import type { ScreenLockStatus } from "@velmora/protocol/accounts";
import { isLocal } from "../backend-platform.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { localOnly } from "../local-only.ts";

export const lockHandlers: HandlerFamily = (services) => {
  const { platform, screenLock, broadcasts } = services;

  const here = (work: () => Promise<ScreenLockStatus>) => {
    localOnly(services);
    return work();
  };
  /** Every window hears of the new state, signed in or not. */
  const change = (work: () => ScreenLockStatus | Promise<ScreenLockStatus>) =>
    here(async () => {
      // Awaited first, so that work that throws, such as a wrong PIN, announces nothing.
      const status = await work();
      broadcasts.lockChanged(status);
      return status;
    });

  return {
    "lock.status": () => {
      // A person who forgot the secret deletes the file.
      if (isLocal(platform)) screenLock.load();
      return screenLock.status();
    },
    "lock.unlock": ({ secret }) => {
      // This has to be read before unlocking, because unlock itself changes it. An open lock takes
      // the quiet path.
      const run = screenLock.locked ? change : here;
      return run(() => screenLock.unlock(secret));
    },
    "lock.lock": () => change(() => screenLock.lock()),
    "lock.set": ({ lock, current }) => change(() => screenLock.set(lock, current)),
    "lock.clear": ({ current }) => change(() => screenLock.clear(current)),
    "lock.setAutoLock": ({ minutes }) => change(() => screenLock.setAutoLock(minutes)),
  };
};
