/** Takes out of a text what opens doors, and what tells whose computer it comes from. */
export interface PrivateWords {
  /** The person's home folder. */
  readonly home: string;
  /** Such as the names of the person and the computer. */
  readonly words: readonly string[];
}

export function scrubSecrets(text: string, who: PrivateWords): string {
  return scrubEscaped(scrub(text, who), who);
}

function scrub(text: string, who: PrivateWords): string {
  let left = text;
  for (const [pattern, mark] of SHAPES) left = left.replace(pattern, mark);
  left = left.replace(WEB_TOKEN, hideWebToken);
  for (const pattern of NAMED_VALUES) left = left.replace(pattern, hideNamedValue);
  left = left.replace(TOLD_PASSWORD, hideToldPassword).replace(HEADER_LINE, hideHeaderLine);
  return hideWords(hideHome(left, who.home), who.words);
}

// ---- Secrets known by their shape ----

/**
 * Where a token may begin. What stands before it may end in a letter that isn't part of a word: an
 * escaped line break of JSON, or the colour that a terminal's text changes to.
 */
const START = String.raw`(?:(?<![A-Za-z\d])|(?<=\\[bfnrt]|\u001b\[[\d;]*m))`;

/** Each vendor's own, and always written so. */
const TOKEN_PREFIXES = [
  ...["gh[pousr]_", "github_pat_", "glpat-", "xox[a-z]-", "xapp-", "AKIA", "ASIA", "AIza"],
  ...[String.raw`ya29\.`, "hf_", "gsk_", "xai-", "r8_", "fal_", "nvapi-", "tvly-", "pplx-", "csk-"],
].join("|");

const SHAPES: readonly (readonly [RegExp, string])[] = [
  [
    /-----BEGIN [A-Z\d ]{0,40}PRIVATE KEY[A-Z ]{0,20}-----[\s\S]*?(?:-----END [A-Z\d ]{0,40}PRIVATE KEY[A-Z ]{0,20}-----|$)/g,
    "<private key>",
  ],
  // The last "@" ends them: not everybody encodes the one in a password.
  [/:\/\/[^\s/@"'<>:]{0,256}:[^\s/"'<>]{0,256}@/g, "://<credentials>@"],
  [/\$\{secret:[^}]{0,200}\}/gi, "<secret ref>"],
  [new RegExp(String.raw`${START}[spr]k-[\w-]{12,}`, "g"), "<token>"],
  // Names in databases and programs begin so too, but have further underscores.
  [new RegExp(String.raw`${START}[spr]k_(?:live_|test_)?[A-Za-z\d]{16,}`, "g"), "<token>"],
  [new RegExp(String.raw`${START}(?:${TOKEN_PREFIXES})[\w.-]{8,}`, "g"), "<token>"],
  [new RegExp(String.raw`${START}npm_[A-Za-z\d]{20,}`, "g"), "<token>"],
  [new RegExp(String.raw`${START}SG\.[\w-]{8,100}\.[\w-]{8,}`, "g"), "<token>"],
  // Whoever knows the address of a webhook may write there.
  [
    /(https?:\/\/(?:hooks\.[\w.-]{1,100}|[\w.-]{1,100}\.webhook\.office\.com|[\w.:-]{1,100}(?:\/[\w.-]{1,40}){0,4}\/webhooks?)\/)[^\s"'<>]+/gi,
    "$1<token>",
  ],
  // fal's: an id and its secret.
  [/[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}:[\da-f]{32}/gi, "<token>"],
  [/Bearer\s+[\w.~+/=-]{8,}/gi, "Bearer <token>"],
  [/Basic\s+[A-Za-z\d+/=]{12,}/g, "Basic <token>"],
  [
    /([?&;#][\w-]{0,40}(?:key|token|secret|passw(?:or)?d|pwd|auth|sig|session)[\w-]{0,40}=)[^\s&;"'<>]*[^\s&;"'<>\\]/gi,
    "$1<token>",
  ],
  // In XML.
  [/(<[\w:.-]{0,40}(?:password|secret|token|key)[\w:.-]{0,40}>)[^<>]+(?=<\/)/gi, "$1<redacted>"],
  // What curl signs in with.
  [/((?:\s-u|--user)[\s=]+["']?[^\s:"'<>]{1,256}:)[^\s"'<>]+/g, "$1<redacted>"],
  // What database programs do, and others where it can't be a port, a path or an option's name.
  [/(\b(?:mysql|mariadb|sshpass)[^\n]{0,200}?\s-p)[^\s"'<>]+/g, "$1<redacted>"],
  [
    /(\s-p)(?![\d:./]+(?:\s|$)|rint0)(?=[a-z.-]{0,40}[A-Z\d!@#$%^&*])[^\s"'<>:/]{6,}/g,
    "$1<redacted>",
  ],
];

/** A JSON Web Token, signed or encrypted, with what stands right before it. */
const WEB_TOKEN = /(?<![\w-])[\w-]{11,}\.[\w-]{8,}(?:\.[\w-]*){0,3}/g;

/** Looked for within the word, since a search for each beginning would read the rest again and again. */
function hideWebToken(found: string): string {
  // As at `START`: an escaped line break or the end of a colour may stand before it.
  const [before] = /^(?:[bfnrt]|\d*m)?(?=eyJ)|^.*?[_-](?=eyJ)/.exec(found) ?? [];
  const end = found.indexOf(".") + 1;
  if (before !== undefined && end - before.length > 11) return `${before}<token>`;
  return found.slice(0, end) + found.slice(end).replace(WEB_TOKEN, hideWebToken);
}

// ---- Secrets known by their name ----

const SECRET_NAME = String.raw`(?:(?:api|private|access|account|subscription|auth)[_-]?key|client[_-]?secret|token|secret|password|passwd|pwd|passphrase|credential|cookie|authorization)[\w.-]{0,40}`;

/** The name's closing quote, in JSON within JSON after backslashes, and Markdown's bold print. */
const ASSIGNS = String.raw`\\{0,7}["'\x60]?\*{0,2}\s{0,8}(?:=>|:=|[:=])\*{0,2}\s{0,8}`;

/**
 * In quotes up to the same quote, which may be lost with the rest of the line; or bare, without the
 * backslash of a quote that follows.
 */
const VALUE = String.raw`(?:(?<quote>\\{0,7}(?:"""|["']))((?:(?!(?<!\\)\k<quote>)[^\n])*)|([^\s,;}&"']*[^\s,;}&"'\\]))`;

/** Tests pass, too, and print `PASS: name`. */
const PASS = String.raw`(?:(?<![A-Za-z])pass|(?<=[A-Za-z\d]_)PASS|(?<=[a-z\d])Pass)(?![\w-])`;

const HEADER = String.raw`(?:authorization|cookie|[\w-]{0,40}(?:key|token|secret)[\w-]{0,40})`;

const NAMED_VALUES = [
  new RegExp(
    String.raw`(${SECRET_NAME}${ASSIGNS}|--[\w-]{0,40}${SECRET_NAME}\s+(?!-))${VALUE}`,
    "gi",
  ),
  new RegExp(`(${PASS}${ASSIGNS})${VALUE}`, "g"),
  // In a Dockerfile, and on Windows.
  new RegExp(
    String.raw`(\b(?:ENV|setx)\s{1,8}[\w.-]{0,40}(?:${SECRET_NAME}|_PASS)\s{1,8})${VALUE}`,
    "gi",
  ),
  // A header as a pair of texts.
  new RegExp(String.raw`((?:"${HEADER}"|'${HEADER}')\s{0,8},\s{0,8}(?=["']))${VALUE}`, "gi"),
];

/** What stands there in place of a secret, or is none. */
const HARMLESS = /^(?:.{0,5}|\d+|<[^<>]*>|\$\{[A-Z\d_]*\}?)$/;

function hideNamedValue(
  found: string,
  name: string,
  quote: string | undefined,
  quoted: string | undefined,
  bare: string | undefined,
): string {
  return HARMLESS.test(quoted ?? bare ?? "") ? found : `${name}${quote ?? ""}<redacted>`;
}

/** Without a sign between them, as people write it, and the file with a computer's sign-ins. */
const TOLD_PASSWORD =
  /((?<![\w-])(?:login\s{1,8}\S{1,100}\s{1,8})?(?:password|passwd|passphrase)\s{1,8}(?:(?:is|was)\s{1,8})?["'`]?)([^\s"'`<>]+)/gi;

function hideToldPassword(found: string, before: string, value: string): string {
  const isWord = /^[A-Z]?[a-z’-]*[.,:;!?)]*$|^[^A-Za-z\d]/.test(value) && !/^login\s/i.test(before);
  return isWord || HARMLESS.test(value) ? found : `${before}<redacted>`;
}

/** Cookies, and schemes of signing in that no rule above knows, have more than one word. */
const HEADER_LINE = /((?:authorization|cookie)\s{0,8}:[^\S\n]{0,8})([^\n"']+)/gi;

function hideHeaderLine(found: string, name: string, value: string): string {
  const unknown = value.replace(/<[^<>]*>|Bearer|Basic|\s/g, "");
  return unknown === "" ? found : `${name}<redacted>`;
}

// ---- Whose computer it is ----

function hideHome(text: string, home: string): string {
  if (home.length <= 2) return text;
  // On Windows also as in JSON and as in the address of a file.
  const spellings = [home.replaceAll("\\", "\\\\"), home, home.replaceAll("\\", "/")];
  return spellings.reduce((left, spelling) => left.replaceAll(spelling, "~"), text);
}

function hideWords(text: string, words: readonly string[]): string {
  const longestFirst = words
    .filter((word) => word.length >= 3)
    .sort((one, other) => other.length - one.length);
  if (longestFirst.length === 0) return text;
  const anyOf = longestFirst.map((word) => RegExp.escape(word)).join("|");
  const before = String.raw`(?:(?<![a-z\d])|(?<=\\[bfnrt]))`;
  return text.replace(new RegExp(`${before}(?:${anyOf})(?![a-z\\d])`, "gi"), "<private>");
}

// ---- Encoded text ----

const ESCAPES = /(?:%[\da-f]{2})+|\\u[\da-f]{4}/gi;

/** An address within an address is encoded twice; no more layers are worth the time. */
const MAX_LAYERS = 3;

/** Shows decoded, and scrubbed, those words of which that hides something. */
function scrubEscaped(text: string, who: PrivateWords, layer = 1): string {
  if (text.search(ESCAPES) === -1) return text;
  return text.replace(/[^\s"'<>]+/g, (word) => {
    const decoded = word.replace(ESCAPES, decodeEscape);
    if (decoded === word) return word;
    const scrubbed = scrub(decoded, who);
    const inner = layer < MAX_LAYERS ? scrubEscaped(scrubbed, who, layer + 1) : scrubbed;
    return inner === decoded ? word : inner;
  });
}

function decodeEscape(escaped: string): string {
  if (escaped.startsWith("\\")) return String.fromCharCode(Number.parseInt(escaped.slice(2), 16));
  try {
    return decodeURIComponent(escaped);
  } catch {
    return escaped;
  }
}
