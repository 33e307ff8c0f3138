import { createHash } from "node:crypto";
import { type ModelsChoice, parseAnswerWith } from "@velmora/protocol/coop";
import { CallTickets } from "./call-tickets.ts";

/** What of this computer the session's host may use: only what the person chose, lent or allowed. */
export class Lending {
  models: ModelsChoice;
  model: string | null = null;
  /** By which the model of their own that the person last chose is known again. */
  choice: string | null = null;
  /** Whether the person lends their connectors to their turns. */
  connectors = false;
  readonly tickets = new CallTickets();
  /** The models that were to write single answers. */
  readonly #named = new Set<string>();

  constructor(models: ModelsChoice) {
    this.models = models;
  }

  chose(models: ModelsChoice, model: string | null): void {
    this.models = models;
    this.model = models === "own" ? model : null;
    this.choice = this.model === null ? null : digestOf(this.model);
  }

  /** What the host has on record. It can name no model that the person didn't choose themselves. */
  recorded(models: ModelsChoice, model: string | null): void {
    const isTheirs = models === "own" && model !== null && digestOf(model) === this.choice;
    this.models = models;
    this.model = isTheirs ? model : null;
  }

  /** The person asked for a model by name; only those of their own run here. */
  asked(answerWith: string | undefined): void {
    const chosen = parseAnswerWith(answerWith ?? null);
    if (chosen?.source === "own") this.#named.add(chosen.ref);
  }

  mayRun(ref: string): boolean {
    return (this.models === "own" && ref === this.model) || this.#named.has(ref);
  }
}

/** The choice is kept among the secrets, where a model's plain name would be taken for one. */
const digestOf = (ref: string) => createHash("sha256").update(ref).digest("base64url");
