import { join } from "node:path";
import { trialFolder } from "../../trial-folder.ts";
import type { BackendPlatform } from "../backend-platform.ts";
import { dispose } from "../dispose.ts";
import { start } from "../start.ts";
import { trialBackend } from "./trial-backend.ts";

/** For tests: somebody's own computer, which meets others at a relay, and may restart. */
export async function trialComputer(
  name: string,
  relayUrl: string,
  platform: Partial<BackendPlatform> = {},
) {
  const folder = trialFolder();
  const env = { ...process.env, HOME: folder, VELMORA_COOP_RELAY: relayUrl };
  const kept = { configDir: folder, dataDir: join(folder, "data"), env, ...platform };
  const run = async () => {
    const { services, errors, window, signUp } = await trialBackend(kept);
    await start(services);
    const [owner] = services.accounts.list();
    const client = { clientKind: "desktop" } as const;
    const token = owner ? services.accounts.startSession(owner.id, client).token : signUp(name);
    return { services, errors, call: window(await token).call };
  };
  let running = await run();
  return {
    call: ((...input) => running.call(...input)) as typeof running.call,
    get services() {
      return running.services;
    },
    get errors() {
      return running.errors;
    },
    quit: () => dispose(running.services),
    comeBack: async () => {
      running = await run();
    },
  };
}
