/** Those that the services speak. */
const CODES = [
  ...["af", "ar", "bg", "bn", "ca", "cs", "da", "de", "el", "en", "es", "fa", "fi", "fil", "fr"],
  ...["gu", "he", "hi", "hr", "hu", "id", "it", "ja", "ka", "kn", "ko", "ml", "mr", "ms", "nl"],
  ...["nn", "no", "pa", "pl", "pt", "ro", "ru", "sk", "sl", "sv", "ta", "te", "th", "tr", "uk"],
  ...["vi", "yue", "zh"],
];

const english = new Intl.DisplayNames("en", { type: "language" });
const CODE_OF_NAME = new Map(CODES.map((code) => [english.of(code)?.toLowerCase(), code]));

/** "de" for "de", "de-AT" and "German"; undefined for a language that isn't known here. */
export function languageCode(language: string): string | undefined {
  const wanted = language.trim().toLowerCase();
  const [base = ""] = wanted.split(/[-_]/);
  return CODE_OF_NAME.get(wanted) ?? CODES.find((code) => code === base);
}

/** "German" for "de", "de-AT" and "german". */
export function languageName(language: string): string | undefined {
  const code = languageCode(language);
  return code && english.of(code);
}
