/*
 * Turns a dictation choice into a running speech engine. The provider's access is awaited first,
 * then merged with the address, model, language and hints into one service object. The realtime
 * engine takes that object directly, while the phrase engine gets a callback that adds a recording
 * to it for each request. The speech events pass through to whichever engine is opened.
 */
import type { Clock } from "../clock.ts";
import type { DictationChoice, DictationOwner } from "./dictation-choices.ts";
import { openPhrases } from "./phrases/open-phrases.ts";
import { transcribe } from "./phrases/transcribe.ts";
import type { ConnectSocket } from "./realtime/connect-websocket.ts";
import { openMistralRealtime } from "./realtime/open-mistral-realtime.ts";
import type { SpeechEngine, SpeechEvents } from "./speech-engine.ts";

export interface EngineDeps {
  readonly credentials: (provider: DictationOwner) => Promise<ProviderAccess>;
  readonly fetch: typeof fetch;
  readonly connect?: ConnectSocket;
  readonly clock: Pick<Clock, "sleep">;
}

interface ProviderAccess {
  readonly apiKey?: string;
  readonly headers: Readonly<Record<string, string>>;
}

export interface Speech extends SpeechEvents {
  /** Two letters; without it the service finds out. */
  readonly language: string | undefined;
  /** Words to expect. */
  readonly hints: readonly string[];
}

/** Begins to listen with a provider's model. */
export async function openEngine(
  { dialect, baseUrl, model, source, provider }: DictationChoice,
  { language, hints, ...events }: Speech,
  { credentials, fetch, connect, clock }: EngineDeps,
): Promise<SpeechEngine> {
  const access = await credentials(provider);
  const service = { baseUrl, ...access, model, name: source.provider, language, hints };
  switch (dialect) {
    case "builtin":
      // Inside an async function this becomes a rejected promise, and it comes after the
      // credentials were asked for.
      throw new Error("The model that comes with Velmora has no provider.");
    case "mistral-realtime":
      return openMistralRealtime({ ...service, connect, ...events });
    default:
      // The phrase engine knows nothing of dialects or keys: the callback holds them.
      return openPhrases({
        ...events,
        clock,
        transcribe: (wav, before, signal) =>
          transcribe({ ...service, dialect, wav, before, fetch, signal }),
      });
  }
}
