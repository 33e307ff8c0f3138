import { join } from "node:path";
import type { DictationStatus } from "@velmora/protocol/dictation";
import { systemClock } from "../../clock.ts";
import { DecisionService } from "../../decisions/decision-service.ts";
import type { DecisionOwner } from "../../decisions/decision-target.ts";
import { plainHttpFetch } from "../../providers/http/plain-http-fetch.ts";
import type { Area } from "../area.ts";
import { type Connection, isAdmin, isAnyone } from "../clients/connection.ts";
import { sendDecisions } from "../clients/send-decisions.ts";
import { decisionHandlers } from "../handlers/decisions.ts";
import { resolveRefs } from "../resolve-refs.ts";
import type { Services } from "../services.ts";

const IDLE_MS = 60_000;

export interface AssistantServices {
  readonly decisions: DecisionService;
  readonly dictation: Dictation;
}

export interface Dictation {
  /** The model that comes with Velmora is being installed, is ready or failed. */
  onChange(listener: () => void): () => void;
  status(admin: boolean): DictationStatus;
  connectionClosed(connection: Connection): void;
  dispose(): void;
}

const TURNED_OFF = { enabled: false, source: null, sources: [], chosen: null };

export const assistants: Area = {
  wire,
  handlers: [decisionHandlers],
  build: (services): AssistantServices => ({
    decisions: decisionService(services),
    dictation: {
      onChange: () => () => {},
      status: () => TURNED_OFF,
      connectionClosed: () => {},
      dispose: () => {},
    },
  }),
};

function decisionService(services: Services): DecisionService {
  const { platform, settings, providers, inspector, configFiles } = services;
  const { dataDir, logger } = platform;
  const decisions = new DecisionService({
    settings: () => ({ ...settings.effective.decisions, text: settings.effective.providers }),
    credentials: (owner) => credentialsOf(services, owner),
    fetch: inspector.wrap(platform.fetch ?? plainHttpFetch(fetch, { idleMs: IDLE_MS })),
    queue: (providerId) => providers.queueOf(providerId),
    scheduler: providers.scheduler,
    files: configFiles,
    stateFile: join(dataDir, "decisions.json"),
    clock: systemClock,
    log: logger.info,
  });
  decisions.load().catch((error) => logger.error("looking for decision models failed", error));
  return decisions;
}

async function credentialsOf(services: Services, { kind, id }: DecisionOwner) {
  if (kind === "text") return (await services.providers.credentials(id)) ?? { headers: {} };
  const service = services.settings.effective.decisions.services.find((each) => each.id === id);
  const apiKey = service?.apiKey && (await resolveRefs(services, service.apiKey));
  return { ...(apiKey && { apiKey }), headers: {} };
}

function wire(services: Services): void {
  const { dictation, decisions, broadcasts } = services;
  dictation.onChange(() =>
    broadcasts.emitToEach("dictation.changed", isAnyone, (connection) =>
      dictation.status(isAdmin(connection)),
    ),
  );
  decisions.onChange(() => sendDecisions(services));
}
