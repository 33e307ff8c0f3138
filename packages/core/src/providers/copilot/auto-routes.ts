import type { Effort } from "@velmora/protocol/models";
import { z } from "zod";
import { unlessAborted } from "../../unless-aborted.ts";
import { imagesOf } from "../images/message-images.ts";
import type { ChatRequest } from "../model-adapter.ts";
import { type Endpoint, endpointOf } from "./copilot-models.ts";

const MARGIN_MS = 5 * 60_000;
const FALLBACK_LIFE_MS = 5 * 60_000;
const MOST_ROUTES = 100;

/** The model that Copilot picked for a conversation. */
export interface Route {
  readonly model: string;
  /** Goes along with the conversation's requests. */
  readonly token?: string;
  readonly endpoint?: Endpoint | undefined;
  readonly until: number;
}

export interface AutoQuestion {
  readonly prompt: string;
  readonly tier: "efficiency" | "balance" | "intelligence";
  readonly has_image?: true;
}

export interface AutoRoutesDeps {
  /** Asks Copilot to pick a model. */
  readonly ask: (question: AutoQuestion, signal: AbortSignal) => Promise<unknown>;
  /** The model to use when it doesn't. */
  readonly fallback: () => Promise<string | undefined>;
  readonly now: () => number;
}

const AutoAnswer = z.object({
  session_token: z.string().min(1),
  expires_at: z.number(),
  selected_model: z.object({
    id: z.string().min(1),
    supported_endpoints: z.array(z.string()).optional(),
  }),
});

/** Keeps a conversation on the model that Copilot picked for it, as long as that holds. */
export class AutoRoutes {
  readonly #deps: AutoRoutesDeps;
  readonly #routes = new Map<string, Promise<Route>>();

  constructor(deps: AutoRoutesDeps) {
    this.#deps = deps;
  }

  async find(request: ChatRequest): Promise<Route> {
    const { messages, signal, queue } = request;
    const tier = autoTier(request.effort);
    const hasImage = imagesOf(messages).length > 0;
    const question: AutoQuestion = {
      prompt: lastWords(messages),
      tier,
      ...(hasImage && { has_image: true }),
    };
    if (!queue?.owner) return this.#ask(question, signal);

    const key = `${queue.owner}|${tier}|${hasImage}`;
    const cached = this.#routes.get(key);
    if (cached) {
      const route = await unlessAborted(
        cached.catch(() => undefined),
        signal,
      );
      if (route && route.until > this.#deps.now()) return route;
      // Whoever waited for the same one may have asked anew already.
      const newer = this.#routes.get(key);
      if (newer && newer !== cached) return this.find(request);
    }
    const asked = this.#ask(question, signal);
    this.#keep(key, asked);
    return asked;
  }

  #keep(key: string, asked: Promise<Route>): void {
    this.#routes.set(key, asked);
    asked.catch(() => {
      if (this.#routes.get(key) === asked) this.#routes.delete(key);
    });
    for (const oldest of this.#routes.keys()) {
      if (this.#routes.size <= MOST_ROUTES) break;
      this.#routes.delete(oldest);
    }
  }

  async #ask(question: AutoQuestion, signal: AbortSignal): Promise<Route> {
    try {
      const answer = AutoAnswer.safeParse(await this.#deps.ask(question, signal)).data;
      if (!answer) throw new Error("Copilot picked no model.");
      const { session_token, expires_at, selected_model } = answer;
      return {
        model: selected_model.id,
        token: session_token,
        endpoint: endpointOf(selected_model.supported_endpoints),
        until: expires_at * 1000 - MARGIN_MS,
      };
    } catch (error) {
      if (signal.aborted) throw error;
      const model = await this.#deps.fallback();
      if (!model) throw error;
      return { model, until: this.#deps.now() + FALLBACK_LIFE_MS };
    }
  }
}

function autoTier(effort: Effort | null | undefined): AutoQuestion["tier"] {
  if (effort === "low") return "efficiency";
  return !effort || effort === "medium" ? "balance" : "intelligence";
}

function lastWords(messages: ChatRequest["messages"]): string {
  const words = messages.flatMap(({ role, parts }) => {
    const texts = parts.flatMap((part) => (part.type === "text" ? part.text : []));
    const text = texts.join("\n").trim();
    return role === "user" && text ? text : [];
  });
  return words.at(-1) ?? "";
}
