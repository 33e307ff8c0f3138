const words = (list: string) => new Set(list.split(" "));

/** Small words that stand in nearly every text of a language. */
const LANGUAGE_HINT_WORDS: readonly (readonly [string, ReadonlySet<string>])[] = [
  ["de", words("und der die das ist nicht ich mit ein eine auf für auch sie es")],
  ["fr", words("le la les et est une des pas pour que dans avec vous je il")],
  ["es", words("el la los las y es una que para con por pero como del se")],
  ["it", words("il la che di è una per non con sono gli della anche come ma")],
  ["nl", words("de het een en is niet van dat met voor ook zijn je ik maar")],
  ["pt", words("o a os que é um uma para com não por mais como mas se")],
  ["en", words("the and is of to in that it for with you this are not on")],
];

/** The language of a text, or the fallback when too few of its words tell. */
export function guessLanguage(text: string, fallback: string): string {
  const found = (text.toLowerCase().match(/\p{L}+/gu) ?? []).slice(0, 400);
  let best = { language: fallback, count: 0 };
  for (const [language, hints] of LANGUAGE_HINT_WORDS) {
    const count = found.filter((word) => hints.has(word)).length;
    if (count > best.count) best = { language, count };
  }
  return best.count >= 3 && best.count >= found.length * 0.05 ? best.language : fallback;
}
