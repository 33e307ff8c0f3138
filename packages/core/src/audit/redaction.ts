import { cutText } from "../cut-text.ts";

/** Keeps secrets, long texts and people's folders out of what the activity log stores. */

const HIDDEN = "[hidden]";

/** Applied in this order, each over the whole text. */
const SECRETS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  // Keys of model vendors
  [/\b[spr]k-[\w-]{8,}/g, HIDDEN],
  // Tokens of GitHub, GitLab and Slack, key ids of AWS, keys of Google
  [/\b(?:gh[oprsu]_|github_pat_|glpat-|xox[abprs]-|A[KS]IA|AIza)[\w-]{8,}/g, HIDDEN],
  [/Bearer\s+[\w.~+/=-]{8,}/gi, `Bearer ${HIDDEN}`],
  // JSON Web Tokens
  [/eyJ[\w-]{8,}\.[\w-]{4,}(?:\.[\w-]*)?/g, HIDDEN],
  // Credentials in an address
  [/:\/\/[^\s/]*@/g, `://${HIDDEN}@`],
  // Parameters of an address
  [/([?&;][a-z_-]*(?:key|token|secret|password|auth|sig)[a-z_-]*=)[^\s&;]*/gi, `$1${HIDDEN}`],
  [
    /((?:api[_-]?key|token|secret|password|passwd|authorization|cookie)["']?\s*[:=]\s*["']?)[^\s"',;}]+/gi,
    `$1${HIDDEN}`,
  ],
];

export function scrubText(text: string): string {
  const scrubbed = SECRETS.reduce(
    (rest, [pattern, replacement]) => rest.replace(pattern, replacement),
    text,
  );
  // Runs of this length with digits are far likelier to be tokens or digests than words.
  return scrubbed.replace(/\b[\w-]{40,}\b/g, (run) =>
    /\d/.test(run) && /[a-z]/i.test(run) ? HIDDEN : run,
  );
}

export function oneLine(text: string, max = 300): string {
  const line = text
    .replace(/\p{Cc}+/gu, " ")
    .replace(/\s+/g, " ")
    .trim();
  return line.length > max ? `${cutText(line, max - 1)}…` : line;
}

const SECRET_NAME =
  /key|token|secret|password|passwd|credential|auth|cookie|header|env|url|uri|dsn|webhook|bearer|salt|signature|command|args|cert|private/i;

/** Whether a setting may hold a secret, judged by the names on its path. */
export function secretPath(path: readonly (string | number)[]): boolean {
  return path.some((step) => typeof step === "string" && SECRET_NAME.test(step));
}

/** A value worth showing before and after a change, or undefined. */
export function smallValue(value: unknown): string | number | boolean | null | undefined {
  if (value === null || typeof value === "boolean") return value;
  if (typeof value === "number") return Number.isFinite(value) ? value : undefined;
  if (typeof value !== "string" || value.length > 60) return undefined;
  const isPath = /^(?:[/~]|[a-z]:\\)/i.test(value);
  const isReference = value.includes("${");
  const isPlain = !/[\r\n]/.test(value) && scrubText(value) === value;
  return isPlain && !isReference && !isPath ? value : undefined;
}

export function hostOf(address: string): string | null {
  return URL.parse(address)?.hostname || null;
}
