/*
 * Builds the registry of model providers together with the inspector that watches its requests and
 * the store of personal providers. Requests of the adapters pass through the inspector, which
 * reports them to admins; changes of state and of models go out as broadcasts. Services built
 * later, such as media, lent blobs and shared links, are reached through services inside
 * callbacks, never during the build. The result includes a function to stop the watch that starts
 * here.
 */
import { RequestInspector } from "../../developer/request-inspector.ts";
import { plainHttpFetch } from "../../http/plain-http-fetch.ts";
import { createAdapter } from "../../providers/create-adapter.ts";
import type {
  PersonalAccess,
  PersonalProviderRepo,
} from "../../providers/registry/personal-providers.ts";
import { PersonalServerRepo } from "../../providers/registry/personal-server-repo.ts";
import { ProviderRegistry } from "../../providers/registry/provider-registry.ts";
import { deviceFetch } from "../../workspaces/devices/device-fetch.ts";
import type { Area } from "../area.ts";
import { isAdmin, isOf } from "../clients/connection.ts";
import { modelHandlers } from "../handlers/models.ts";
import { personalProviderHandlers } from "../handlers/personal-providers.ts";
import { providerHandlers } from "../handlers/providers.ts";
import type { Services } from "../services.ts";

export interface ModelServices {
  readonly inspector: RequestInspector;
  readonly providers: ProviderRegistry;
  readonly personalProviders: PersonalProviderRepo;
  /** Ends the regular looks at the providers' servers. */
  readonly stopProviderWatch: () => void;
}

export const models: Area = {
  build,
  handlers: [providerHandlers, modelHandlers, personalProviderHandlers],
};

function build(services: Services): ModelServices {
  const { platform, database, settings, secrets, blobs, accounts } = services;
  const { broadcasts, modelBroadcasts, chatGpt, copilot, claudeCode } = services;
  const { env, logger } = platform;
  // Takes a function, so switching the inspector on or off in the settings needs no restart.
  const inspector = new RequestInspector(() => settings.effective.developer.inspector);
  inspector.onRequest((request) => broadcasts.emitWhere(isAdmin, "developer.request", request));

  // An unset or unreadable value becomes NaN and then 0, while "90000" gives 90000. It matters
  // only where the platform brings no fetch of its own.
  const idleMs = Number(env.VELMORA_MODEL_IDLE_TIMEOUT_MS) || 0;
  const personalProviders: PersonalProviderRepo = new PersonalServerRepo(
    database,
    "personal_providers",
  );
  const providers = new ProviderRegistry({
    database,
    settings,
    secrets,
    env,
    createAdapter,
    adapterDeps: {
      fetch: inspector.wrap(platform.fetch ?? plainHttpFetch(fetch, { idleMs })),
      // Blobs that came with a borrower's request are looked up first; the backend's own store is
      // read only when there is none with that hash.
      readBlob: async (sha256) => services.lentBlobs.get(sha256) ?? blobs.read(sha256),
      log: logger.info,
      chatgpt: chatGpt,
      copilot,
      claudeCode,
      shared: { link: (providerId) => services.sharedLinks.get(providerId) },
    },
    personal: platform.surface === "web" ? personalAccess(services, personalProviders) : undefined,
    // Searches the list instead of fetching the account, so an unknown id simply counts as no
    // admin.
    isAdmin: (userId) => accounts.list().some(({ id, role }) => id === userId && role === "admin"),
  });
  // A provider that comes or goes can change whether decisions have a model, so they are told
  // along with the admins.
  providers.onStatus((statuses) => {
    broadcasts.emitWhere(isAdmin, "providers.changed", statuses);
    services.decisions.changed();
  });
  providers.onModels(() => modelBroadcasts.sendModels());
  // Goes to the owner's connections alone, unlike the broadcast for shared models above.
  providers.onPersonalModels((userId) => modelBroadcasts.sendModels(isOf(userId)));

  // Connections that haven't signed in have a null auth and don't count. The set is read at each
  // call, so the watch notices people coming and going.
  const isAnybodyHere = () => [...services.connections].some(({ auth }) => auth !== null);
  return {
    inspector,
    providers,
    personalProviders,
    stopProviderWatch: providers.watch(isAnybodyHere),
  };
}

/** On a server, people may use the models of their own computers. */
function personalAccess(services: Services, repo: PersonalProviderRepo): PersonalAccess {
  const { prefs, broadcasts } = services;
  return {
    repo,
    // The media area takes providers out of services while it is built, so it can't come before
    // this one. Reading services.media inside the function avoids that circle.
    imageServer: (id) => services.media.isPersonal(id),
    lends: (...provider) => services.deviceLinks.lendsAddress(...provider),
    fetch: (...provider) => deviceFetch(services.deviceLinks, ...provider),
    toolCalling: (userId) => {
      const chosen = Object.entries(prefs.get(userId).personalModels);
      // Models without a choice are left out, not stored as undefined: if "a/x" has a choice and
      // "b/y" has none, the map holds just "a/x".
      return new Map(
        chosen.flatMap(([ref, { toolCalling }]) => (toolCalling ? [[ref, toolCalling]] : [])),
      );
    },
    setToolCalling: (userId, ref, value) => {
      const path = ["personalModels", ref, "toolCalling"];
      // The value that prefs.set returns is sent on, so the person's other windows show the same
      // choice.
      broadcasts.emitToUser(userId, "prefs.changed", prefs.set(userId, path, value));
    },
  };
}
