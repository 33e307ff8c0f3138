import { isReservedSecret } from "@velmora/protocol/secret-ids";

const LONGEST = 64;
/** Leaves room for "-2" and the like. */
const LONGEST_BASE = 60;

/** The id under which settings will refer to a new secret: its label, as far as that can be an id. */
export function newSecretId(label: string, taken: ReadonlySet<string>): string {
  const slug = label
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, LONGEST);
  const base = isReservedSecret(slug) ? `secret-${slug}`.slice(0, LONGEST) : slug || "secret";
  let id = base;
  for (let count = 2; taken.has(id); count++) id = `${base.slice(0, LONGEST_BASE)}-${count}`;
  return id;
}
