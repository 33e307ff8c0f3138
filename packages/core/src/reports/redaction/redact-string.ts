import { hideAddresses } from "./hide-addresses.ts";
import { addressLabel } from "./host-label.ts";
import { type PrivateWords, scrubSecrets } from "./scrub-secrets.ts";

const SECRET_NAME = new RegExp(
  [
    "^(?:key|auth|token|secret|password|passwd|pwd|cookie|bearer|signature|credentials?|passphrase)$",
    "(?:api|access|private|secret)[_-]?key$",
    "(?:token|secret|password|passwd|passphrase|authorization|credentials?|cookie)$",
    "(?:session_?id|webhook_?url)$",
  ].join("|"),
  "i",
);

const FREE_TEXT: readonly string[] = [
  ...["organizationInstructions", "crisisResources", "instructions", "velmoraMd", "description"],
  ...["systemPrompt", "prompt", "callMe", "about"],
];
const MAX_CHARS = 120;
const MAX_WORDS = 12;

/** @param name of the field that holds the value */
export function redactString(name: string, value: string, who: PrivateWords): string {
  if (value === "") return "";
  if (SECRET_NAME.test(name)) {
    if (/^\$\{secret:/i.test(value)) return "<secret ref>";
    return /^\$\{[A-Z\d_]+\}$/.test(value) ? "<env ref>" : "<redacted>";
  }
  if (FREE_TEXT.includes(name)) return lengthMark(value);
  if (/^[\w.+%-]+@[a-z\d-]+(?:\.[a-z\d-]+)+$/i.test(value)) return "<email>";
  if (/^[a-z][a-z\d+.-]*:\/\/\S+$/i.test(value)) return addressLabel(value);
  if (isPathLike(value)) return "<path>";
  if (value.length > MAX_CHARS || value.split(/\s+/).length > MAX_WORDS) return lengthMark(value);
  return hideAddresses(scrubSecrets(value, who)).replace(INNER_PATH, "<path>");
}

/** Within a rule for tools, say. What has one step only may as well be a command. */
const INNER_PATH = /(?<![\w.:/\\~>-])(?:~|[a-z]:)?[\\/]{1,2}[^\s\\/"'()]+[\\/][^\s"'()]*/gi;

const lengthMark = (text: string) => `<${text.length} characters>`;

export function isPathLike(value: string): boolean {
  return /^(?:~[\\/]|\/|[a-z]:[\\/]|\\\\)/i.test(value);
}
