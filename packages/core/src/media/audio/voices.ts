import type { AudioCapabilities, AudioVoice } from "@velmora/protocol/images";

export type Voice = Pick<AudioVoice, "id" | "name">;

/** By its id, its name, or the first words of a name such as "Aria - warm and calm". */
export function findVoice(
  voices: readonly AudioVoice[] = [],
  wanted: string | undefined,
): Voice | undefined {
  const name = wanted?.trim().toLowerCase();
  if (!name) return undefined;
  const firstWords = (voice: Voice) => voice.name.split(/\s+[-–(]/, 1)[0] ?? "";
  const keys = [({ id }: Voice) => id, (voice: Voice) => voice.name, firstWords];
  return keys
    .map((key) => voices.find((voice) => key(voice).toLowerCase() === name))
    .find((voice) => voice !== undefined);
}

/** The one that speaks where nobody chose: the admin's, the model's own, or the first. */
export function usualVoice(
  { voices = [], defaultVoice }: AudioCapabilities,
  adminVoice: string | undefined,
): Voice | undefined {
  if (voices.length > 0) {
    return findVoice(voices, adminVoice) ?? findVoice(voices, defaultVoice) ?? voices[0];
  }
  const name = adminVoice || defaultVoice;
  return name ? { id: name, name } : undefined;
}
