import { join } from "node:path";
import { ScriptedUpdater } from "@velmora/testkit/scripted-updater";
import { trialMediaServer } from "../media/trial-media-server.ts";
import { trialFolder } from "../trial-folder.ts";

/** For tests: the updater beside a server, and the environment of that server. */
export async function trialUpdater() {
  const secretFile = join(trialFolder(), "updater", "secret");
  const updater = new ScriptedUpdater(secretFile);
  const { url } = await trialMediaServer(updater);
  const env = {
    VELMORA_UPDATE_FEED: `${url}/feed/`,
    VELMORA_UPDATER_URL: `${url}/`,
    VELMORA_UPDATER_SECRET: secretFile,
  };
  return { updater, env, secretFile };
}
