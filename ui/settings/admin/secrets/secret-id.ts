import { isReservedSecret } from "@velmora/protocol/secret-ids";
import { slugJoin } from "../connectors/connector-secrets.ts";

/** Leaves room for "-2" and the like. */
const LONGEST_BASE = 60;

/** The id under which settings will refer to a new secret: its label, as far as that can be an id. */
export function newSecretId(label: string, taken: ReadonlySet<string>): string {
  const slug = slugJoin(label);
  const base = isReservedSecret(slug) ? slugJoin("secret", slug) : slug || "secret";
  let id = base;
  for (let count = 2; taken.has(id); count++) id = `${base.slice(0, LONGEST_BASE)}-${count}`;
  return id;
}
