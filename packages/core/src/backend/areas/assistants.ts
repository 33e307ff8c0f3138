import type { DecisionStatus } from "@velmora/protocol/decisions";
import type { DictationStatus } from "@velmora/protocol/dictation";
import type { DecisionService } from "../../agent/tool-services.ts";
import type { Area } from "../area.ts";
import { type Connection, isAdmin, isAnyone } from "../clients/connection.ts";
import { sendDecisions } from "../clients/send-decisions.ts";
import type { Services } from "../services.ts";

export interface AssistantServices {
  readonly decisions: Decisions;
  readonly dictation: Dictation;
}

export interface Decisions extends DecisionService {
  /** What it builds on changed: its own settings, or a provider. */
  changed(): void;
  /** What it offers has changed. */
  onChange(listener: () => void): () => void;
  status(admin: boolean): Promise<DecisionStatus>;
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
  build: (): AssistantServices => ({
    decisions: {
      changed: () => {},
      onChange: () => () => {},
      status: async () => TURNED_OFF,
      ready: () => false,
      ask: async () => null,
      decide: async () => {
        throw new Error("Decision models are turned off on this server.");
      },
      approvedOne: () => {},
      compared: () => {},
    },
    dictation: {
      onChange: () => () => {},
      status: () => TURNED_OFF,
      connectionClosed: () => {},
      dispose: () => {},
    },
  }),
};

function wire(services: Services): void {
  const { dictation, decisions, broadcasts } = services;
  dictation.onChange(() =>
    broadcasts.emitToEach("dictation.changed", isAnyone, (connection) =>
      dictation.status(isAdmin(connection)),
    ),
  );
  decisions.onChange(() => sendDecisions(services));
}
