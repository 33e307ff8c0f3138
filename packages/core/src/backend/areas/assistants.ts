/*
 * Builds the services that use models for side work: decisions and dictation, with the built-in
 * speech model where it is wanted. Both services get their settings and credentials through
 * functions, so these are looked up at the time of a request. Their requests go through the same
 * kind of inspected fetch. Once wired, a change in the speech model or the decisions is sent on to
 * the clients.
 */
import { join } from "node:path";
import { systemClock } from "../../clock.ts";
import { DecisionService } from "../../decisions/decision-service.ts";
import type { DecisionOwner } from "../../decisions/decision-target.ts";
import { BuiltinSpeech } from "../../dictation/builtin/builtin-speech.ts";
import type { DictationOwner } from "../../dictation/dictation-choices.ts";
import { DictationService } from "../../dictation/dictation-service.ts";
import { plainHttpFetch } from "../../http/plain-http-fetch.ts";
import type { Area } from "../area.ts";
import { isAdmin, isAnyone } from "../clients/connection.ts";
import { sendDecisions } from "../clients/send-decisions.ts";
import { decisionHandlers } from "../handlers/decisions.ts";
import { dictationHandlers } from "../handlers/dictation.ts";
import type { Services } from "../services.ts";
import { resolveRefs } from "../settings/resolve-refs.ts";

/**
 * One minute in milliseconds. It bounds the plain fetch below, and plays no part where the
 * platform brings a fetch of its own.
 */
const IDLE_MS = 60_000;

export interface AssistantServices {
  readonly decisions: DecisionService;
  readonly dictation: DictationService;
  /** Null where the environment leaves it out. */
  readonly builtinSpeech: BuiltinSpeech | null;
}

export const assistants: Area = {
  wire,
  handlers: [decisionHandlers, dictationHandlers],
  // The speech model is made first, so that dictation and the wiring below hold the same instance,
  // or the same null.
  build: (services): AssistantServices => {
    const builtinSpeech = speechModel(services);
    return {
      decisions: decisionService(services),
      builtinSpeech,
      dictation: dictationService(services, builtinSpeech),
    };
  },
};

/**
 * Just the exact value "off" leaves the model out; an unset variable or any other value builds it.
 */
function speechModel({ platform, fetch }: Services): BuiltinSpeech | null {
  const { env, dataDir, logger } = platform;
  if (env.VELMORA_DICTATION_BUILTIN === "off") return null;
  return new BuiltinSpeech({ dir: join(dataDir, "speech"), fetch, log: logger.info });
}

function dictationService(services: Services, builtin: BuiltinSpeech | null): DictationService {
  const { platform, settings } = services;
  const place = platform.surface === "web" ? "on this server" : "on this computer";
  return new DictationService({
    builtin,
    builtinWhere: `Velmora, ${place}`,
    // The provider lists come after the spread, so they win over fields of the same name in the
    // dictation settings.
    settings: () => {
      const { dictation, providers, imageProviders } = settings.effective;
      return { ...dictation, text: providers, media: imageProviders };
    },
    // The kind picks the registry: "text" asks the providers, anything else the media services.
    // Where the registry has no credentials for the id, empty headers are the answer, so the
    // caller gets an object either way.
    credentials: async ({ kind, id }: DictationOwner) => {
      const registry = kind === "text" ? services.providers : services.media;
      return (await registry.credentials(id)) ?? { headers: {} };
    },
    fetch: quickFetch(services),
    clock: systemClock,
    log: platform.logger.info,
  });
}

/** For answers that come at once, or not at all. */
function quickFetch({ platform, inspector }: Services): typeof fetch {
  // The inspector wraps whichever fetch is chosen, so requests pass through it with the platform's
  // fetch as well as with the plain one.
  return inspector.wrap(platform.fetch ?? plainHttpFetch(fetch, { idleMs: IDLE_MS }));
}

function decisionService(services: Services): DecisionService {
  // Unlike what the callbacks look up later, `providers` is needed at once, since its scheduler is
  // read while this runs. It has to be built before this area.
  const { platform, settings, providers, configFiles } = services;
  const { dataDir, logger } = platform;
  const decisions = new DecisionService({
    settings: () => ({ ...settings.effective.decisions, text: settings.effective.providers }),
    credentials: (owner) => credentialsOf(services, owner),
    fetch: quickFetch(services),
    queue: (providerId) => providers.queueOf(providerId),
    scheduler: providers.scheduler,
    files: configFiles,
    stateFile: join(dataDir, "decisions.json"),
    clock: systemClock,
    log: logger.info,
  });
  // Not awaited, so building goes on and the service is handed out before loading has ended. The
  // catch turns a failure into a log line instead of an unhandled rejection.
  decisions.load().catch((error) => logger.error("looking for decision models failed", error));
  return decisions;
}

/**
 * Text models use the credentials of their provider. Other owners are found by id among the
 * decision services in the settings, and an unknown id or one without a key gives just empty
 * headers.
 */
async function credentialsOf(services: Services, { kind, id }: DecisionOwner) {
  if (kind === "text") return (await services.providers.credentials(id)) ?? { headers: {} };
  const service = services.settings.effective.decisions.services.find((each) => each.id === id);
  // The setting may hold references instead of the key itself, so it is resolved on each call.
  // Without a key the resolving is skipped.
  const apiKey = service?.apiKey && (await resolveRefs(services, service.apiKey));
  return { ...(apiKey && { apiKey }), headers: {} };
}

function wire(services: Services): void {
  const { builtinSpeech, dictation, decisions, broadcasts } = services;
  // Does nothing where the speech model was left out. The status is worked out for each
  // connection, because it differs for admins.
  builtinSpeech?.onState(() =>
    broadcasts.emitToEach("dictation.changed", isAnyone, (connection) =>
      dictation.status(isAdmin(connection)),
    ),
  );
  decisions.onChange(() => sendDecisions(services));
}
