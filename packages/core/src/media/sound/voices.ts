/** The many forms in which services tell what voices they have. */
import type { AudioCapabilities, AudioVoice } from "@velmora/protocol/images";
import { cutText } from "../../cut-text.ts";
import { arr, rec, str, strings } from "../../loose-values.ts";

const MOST_VOICES = 2000;
const MOST_LANGUAGES = 100;
const LONGEST_ID = 200;
const LONGEST_NAME = 100;
const LONGEST_DESCRIPTION = 300;
const LONGEST_LANGUAGE = 40;

/** A service's whole answer to the question for its voices. */
export function parseVoices(answer: unknown): AudioVoice[] {
  return distinctVoices(entriesOf(answer).map(voiceOf));
}

/** Each voice once, at its first place. */
export function distinctVoices(voices: readonly (AudioVoice | undefined)[]): AudioVoice[] {
  const byId = new Map<string, AudioVoice>();
  for (const voice of voices) {
    if (voice && !byId.has(voice.id)) byId.set(voice.id, voice);
  }
  return [...byId.values()].slice(0, MOST_VOICES);
}

function voiceOf(entry: unknown): AudioVoice | undefined {
  if (typeof entry === "string") return voiceRecord(entry);
  const { voice_id, id, name, voice, description, labels, language, lang, ...more } = rec(entry);
  const languages = arr(more.languages ?? more.language_codes).flatMap(
    (each) => str(each) ?? str(rec(each).language) ?? str(rec(each).code) ?? [],
  );
  const single = str(language) ?? str(lang);
  return voiceRecord([voice_id, id, name, voice].map(str).find(Boolean), {
    name: str(name),
    description: str(description)?.trim() || words(Object.values(rec(labels))),
    languages: languages.some(Boolean) || !single ? languages : [single],
  });
}

/** As long as the record of a voice may be. Undefined without an id that a request could name. */
export function voiceRecord(
  id: string | undefined,
  { name, description, languages = [] }: Partial<AudioVoice> = {},
): AudioVoice | undefined {
  if (!id?.trim() || id.length > LONGEST_ID) return undefined;
  const spoken = languages.filter((language) => language && language.length <= LONGEST_LANGUAGE);
  return {
    id,
    name: cutText(name || id, LONGEST_NAME),
    ...(description && { description: cutText(description, LONGEST_DESCRIPTION) }),
    ...(spoken.length > 0 && { languages: spoken.slice(0, MOST_LANGUAGES) }),
  };
}

/** @param descriptions by the voices' ids */
export function namedVoices(
  ids: readonly string[],
  descriptions: Readonly<Record<string, string>> = {},
): AudioVoice[] {
  return ids.map((id) => {
    const description = descriptions[id];
    return { id, name: capitalized(id), ...(description && { description }) };
  });
}

export const capitalized = (name: string) => name.charAt(0).toUpperCase() + name.slice(1);

/** Those that tell something, as one text. */
export const words = (values: readonly unknown[]) =>
  strings(values)
    .filter((value) => value.trim())
    .join(", ");

/** What a model's record says of its voices. The first one speaks where the usual one is missing. */
export function withVoices(
  voices: readonly AudioVoice[],
  usual?: string,
): Pick<AudioCapabilities, "voices" | "defaultVoice"> {
  const [first] = voices;
  if (!first) return {};
  const { id } = voices.find((voice) => voice.id === usual) ?? first;
  return { voices: [...voices], defaultVoice: id };
}

function entriesOf(answer: unknown): unknown[] {
  if (Array.isArray(answer)) return answer;
  const { voices, uploaded_voices, data, items, results } = rec(answer);
  if (Array.isArray(voices)) return [...voices, ...arr(uploaded_voices)];
  // Some services list their voices by model.
  const listed = arr(data).flatMap((entry) => {
    const own = rec(entry).voices;
    return Array.isArray(own) ? own : [entry];
  });
  return listed.length > 0 ? listed : arr(items ?? results);
}
