/** Settings and preferences, as a report may show them. */
import { isRecord } from "../../loose-values.ts";
import { commandName, redactArgs } from "./redact-command.ts";
import { redactString } from "./redact-string.ts";
import { type PrivateWords, scrubSecrets } from "./scrub-secrets.ts";

const VALUES_HIDDEN: readonly string[] = ["headers", "env", "environment", "variables"];
const PERSONAL_PREFS: readonly string[] = [
  ...["callMe", "personalization", "git", "ssh", "avatar", "name", "email"],
];

const MAX_DEPTH = 12;
const MAX_ITEMS = 100;
const MAX_FIELDS = 200;

export function redactPrefs(prefs: unknown, who: PrivateWords): unknown {
  if (!isRecord(prefs)) return undefined;
  const impersonal = Object.entries(prefs).filter(([name]) => !PERSONAL_PREFS.includes(name));
  return redactValue(Object.fromEntries(impersonal), who);
}

/** @param name of the field that holds the value */
export function redactValue(value: unknown, who: PrivateWords, name = "", depth = 0): unknown {
  if (depth > MAX_DEPTH) return "<too deep>";
  if (typeof value === "string") return redactString(name, value, who);
  if (typeof value === "number" || typeof value === "boolean" || value === null) return value;
  if (Array.isArray(value)) {
    const items = value.slice(0, MAX_ITEMS).map((item) => redactValue(item, who, name, depth + 1));
    const more = value.length - MAX_ITEMS;
    return more > 0 ? [...items, `<${more} more>`] : items;
  }
  if (!isRecord(value)) return String(value);
  const fields = Object.entries(value).filter(([, held]) => held !== undefined);
  return Object.fromEntries(
    fields.slice(0, MAX_FIELDS).map(([field, held]) => redactField(field, held, who, depth)),
  );
}

function redactField(
  field: string,
  value: unknown,
  who: PrivateWords,
  depth: number,
): [name: string, value: unknown] {
  if (VALUES_HIDDEN.includes(field) && isRecord(value)) {
    const names = Object.keys(value).slice(0, MAX_ITEMS);
    const hidden = names.map((name) => [scrubSecrets(name, who), "<redacted>"]);
    return [field, Object.fromEntries(hidden)];
  }
  if (field === "command" || field === "commands") {
    const redactOne = (one: unknown) =>
      typeof one === "string" ? commandName(one) : redactValue(one, who, field, depth + 1);
    return [
      field,
      Array.isArray(value) ? value.slice(0, MAX_ITEMS).map(redactOne) : redactOne(value),
    ];
  }
  if (field === "args" && Array.isArray(value)) {
    return [field, redactArgs(value.slice(0, MAX_ITEMS), who)];
  }
  return [scrubSecrets(field, who), redactValue(value, who, field, depth + 1)];
}
