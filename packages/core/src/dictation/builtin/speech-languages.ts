/** The languages that Velmora's speech model knows, by the code that it is given. */
const SPEECH_MODEL_LANGUAGES: Readonly<Record<string, string>> = {
  ...Object.fromEntries(
    "en es fr it pt nl de tr ru ar hi ja ko vi uk pl sv cs da bg fi hr sk zh hu ro et"
      .split(" ")
      .map((code) => [code, code]),
  ),
  no: "nb",
};

/** The model's code for a language of two letters; undefined for one that it has to find out. */
export function speechLanguage(code: string): string | undefined {
  return Object.hasOwn(SPEECH_MODEL_LANGUAGES, code) ? SPEECH_MODEL_LANGUAGES[code] : undefined;
}
