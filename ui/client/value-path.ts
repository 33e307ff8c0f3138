type SettingPath = readonly (string | number)[];

/** The value at the end of a path of keys; undefined where the path leads nowhere. */
export function getAtPath(value: unknown, path: SettingPath): unknown {
  let found = value;
  for (const key of path) {
    if (typeof found !== "object" || found === null) return undefined;
    found = (found as Record<string, unknown>)[key];
  }
  return found;
}

/** A copy with another value at the end of the path; levels that are missing come into being. */
export function setAtPath<Value>(value: Value, path: SettingPath, next: unknown): Value {
  const [key, ...rest] = path;
  if (key === undefined) return next as Value;
  const copy = (Array.isArray(value) ? [...value] : { ...value }) as Record<string, unknown>;
  copy[key] = setAtPath(copy[key], rest, next);
  return copy as Value;
}
