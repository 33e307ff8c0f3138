import { isRecord } from "../../loose-values.ts";
import { SHA } from "../../store/blob-store.ts";

/** The stored files that a value refers to, at any depth. */
export function blobsOf(value: unknown): Set<string> {
  const found = new Set<string>();
  const look = (inside: unknown): void => {
    if (Array.isArray(inside)) for (const item of inside) look(item);
    if (!isRecord(inside)) return;
    for (const [key, member] of Object.entries(inside)) {
      if (key === "blob" && typeof member === "string" && SHA.test(member)) found.add(member);
      else look(member);
    }
  };
  look(value);
  return found;
}

/** The value without the list items that show a missing file, and with no other reference to one. */
export function withoutBlobs<Value>(value: Value, missing: ReadonlySet<string>): Value {
  const isMissing = (blob: unknown) => typeof blob === "string" && missing.has(blob);
  const clean = (inside: unknown): unknown => {
    if (Array.isArray(inside)) {
      return inside.filter((item) => !(isRecord(item) && isMissing(item.blob))).map(clean);
    }
    if (!isRecord(inside)) return inside;
    const members = Object.entries(inside).map(([key, member]) => [
      key,
      key === "blob" && isMissing(member) ? "" : clean(member),
    ]);
    return Object.fromEntries(members);
  };
  // Only list items and texts change, neither of which the type counts on.
  return clean(value) as Value;
}
