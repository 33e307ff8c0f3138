import { literalPattern } from "./literal-pattern.ts";
import { redactHosts } from "./redact-hosts.ts";
import { redactAppFolders, redactPaths } from "./redact-paths.ts";

/** What the desktop shell knows to be private. */
export interface ScrubOptions {
  readonly appFolders?: readonly string[];
  readonly privateStrings?: readonly string[];
}

export const SCRUB_LIMIT = 400;

/**
 * One line of free text for a report, without what names a person or opens an account. Each rule reads
 * what the ones before it left, so their order counts.
 */
export function scrubForReport(text: string, options: ScrubOptions = {}): string {
  const { appFolders = [], privateStrings = [] } = options;
  const plain = text.replace(/\p{Cc}\[[\d;]*[A-Za-z]/gu, "").replace(/\p{Cc}+/gu, " ");
  const withoutFolders = redactAppFolders(plain, appFolders);
  const withoutSecrets = secretRules.reduce(
    (left, [pattern, mark]) => left.replace(pattern, mark),
    withoutFolders,
  );
  const withoutPaths = redactPaths(withoutSecrets.replace(/file:\/\/\/?/gi, "/")).replace(
    /[\w.+%-]+@[A-Za-z\d-]+(?:\.[A-Za-z\d-]+)+/g,
    "<email>",
  );
  const withoutNames = privateStrings
    .filter(({ length }) => length >= 3)
    .sort((a, b) => b.length - a.length)
    .reduce((left, word) => replaceWord(left, word, "<private>"), withoutPaths);
  const line = redactHosts(withoutNames)
    .replace(
      /(["'`])((?:(?!\1).){60,}?)\1/g,
      (_, __, quoted: string) => `"<${quoted.length} characters omitted>"`,
    )
    .replace(
      /[A-Za-z][A-Za-z'’,.-]*(?:\s+[A-Za-z][A-Za-z'’,.-]*){13,}/g,
      (prose) => `<${prose.split(/\s+/).length} words omitted>`,
    )
    .replace(/\s+/g, " ")
    .trim();
  return line.length > SCRUB_LIMIT ? `${line.slice(0, SCRUB_LIMIT - 1)}…` : line;
}

/** Replaces a word where it stands alone, in any letter case. */
export const replaceWord = (text: string, word: string, mark: string): string =>
  text.replace(
    new RegExp(`(?<![A-Za-z\\d])${literalPattern(word)}(?![A-Za-z\\d])`, "gi"),
    () => mark,
  );

const value = String.raw`(?:"[^"]*"|'[^']*'|[^\s,;}&]+)`;
const secretName =
  "(?:api[_-]?key|token|secret|password|passwd|pwd|authorization|cookie|credential|session[_-]?id|invite[_-]?token|setup[_-]?token)";
const personName = "(?:user|username|login|account|owner|actor|by user|signed in as)";

const secretRules: readonly (readonly [RegExp, string])[] = [
  // Who signs in, within an address.
  [/([A-Za-z][A-Za-z\d+.-]*:\/\/)[^\s/"']*@/g, "$1"],
  [/\$\{secret:[^}]*\}/gi, "<secret id>"],
  [/secrets?[:=/]\s*["']?[\w.-]+/gi, "<secret id>"],
  [/secrets?\s+ids?\s+[\w.-]+/gi, "secret <secret id>"],
  [/\b[spr]k-[\w-]{6,}/g, "<token>"],
  [/\b(?:gh[pousr]_|github_pat_|glpat-|xox[abprs]-|AKIA|ASIA|AIza|ya29\.)[\w.-]{6,}/g, "<token>"],
  [/Bearer\s+[\w.~+/=-]{6,}/gi, "Bearer <token>"],
  [/Basic\s+[A-Za-z\d+/=]{8,}/g, "Basic <token>"],
  // A JSON Web Token.
  [/\beyJ[\w-]{6,}(?:\.[\w-]*){1,2}/g, "<token>"],
  [
    /([?&;#][\w-]*(?:key|token|secret|password|passwd|pwd|auth|sig|signature|code|session)[\w-]*=)[^\s&;"']*/gi,
    "$1<token>",
  ],
  [new RegExp(`(["']?[\\w-]*${secretName}[\\w-]*["']?\\s*[:=]\\s*)${value}`, "gi"), "$1<token>"],
  [new RegExp(`\\b(${personName}\\s*[:=]\\s*)${value}`, "gi"), "$1<name>"],
  // Codes that people type, such as those of a second factor.
  [/\b[A-Z2-7]{4}(?:-[A-Z2-7]{4}){3}\b/g, "<token>"],
  [/(?<![\w-])(?=[\w-]*\d)(?=[\w-]*[A-Za-z])[\w-]{32,}(?![\w-])/g, "<token>"],
];
