import { isPlainObject } from "../../json-path.ts";
import { secretRefs } from "../../secrets/interpolate.ts";

/** The dotted paths at which a settings file refers to secrets, by the secret's id. */
export function secretUsage(settings: unknown): ReadonlyMap<string, string[]> {
  const usage = new Map<string, string[]>();
  for (const [path, value] of textsIn(settings)) {
    for (const id of new Set(secretRefs(value))) usage.set(id, [...(usage.get(id) ?? []), path]);
  }
  return usage;
}

/** Each item of a list counts as one text, under its own id where it has one. */
function textsIn(value: unknown, path: readonly string[] = []): [path: string, text: string][] {
  if (typeof value === "string") return [[path.join("."), value]];
  if (Array.isArray(value)) {
    return value.map((item, index) => {
      const id = isPlainObject(item) && typeof item.id === "string" ? item.id : String(index);
      return [[...path, id].join("."), JSON.stringify(item)];
    });
  }
  if (!isPlainObject(value)) return [];
  return Object.entries(value).flatMap(([key, member]) => textsIn(member, [...path, key]));
}
