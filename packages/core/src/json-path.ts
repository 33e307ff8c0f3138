/**
 * Reading and changing JSON documents by a path of keys and indexes. Nothing here changes the
 * document that it is given: a change answers a new one, which shares the untouched parts. Only own
 * members count, so a path from outside can't reach a prototype.
 */
export type JsonPath = readonly (string | number)[];

/** How many missing elements `setAt` fills in, at most: an index from outside could ask for billions. */
const LONGEST_GAP = 1_000;

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function getAt(document: unknown, path: JsonPath): unknown {
  return path.reduce(memberAt, document);
}

/** Makes the objects on the way, or arrays where the next step is a number. */
export function setAt(document: unknown, path: JsonPath, value: unknown): unknown {
  const [step, ...rest] = path;
  if (step === undefined) return value;
  const container = isContainer(document) ? document : containerFor(step);
  const member = setAt(memberAt(container, step), rest, value);
  if (!Array.isArray(container)) return { ...container, [step]: member };

  const index = indexOf(step);
  if (index === undefined) return container;
  if (index > container.length + LONGEST_GAP) {
    throw new RangeError(`A list of ${container.length} has no place for an element ${index}.`);
  }
  const gap = Array(Math.max(0, index - container.length)).fill(null);
  return [...container, ...gap].toSpliced(index, 1, member);
}

/** Objects that the removal leaves empty go too, except within an array. */
export function deleteAt(document: unknown, path: JsonPath): unknown {
  const [step, ...rest] = path;
  if (step === undefined || !isContainer(document)) return document;

  if (Array.isArray(document)) {
    const index = indexOf(step);
    if (index === undefined || index >= document.length) return document;
    if (rest.length === 0) return document.toSpliced(index, 1);
    return document.with(index, deleteAt(document[index], rest));
  }

  if (!Object.hasOwn(document, step)) return document;
  const { [step]: member, ...others } = document;
  if (rest.length === 0) return others;
  const remaining = deleteAt(member, rest);
  const isEmpty = isPlainObject(remaining) && Object.keys(remaining).length === 0;
  return isEmpty ? others : { ...document, [step]: remaining };
}

/** The dotted paths of everything that isn't an object; arrays count as one value. */
export function leafPaths(document: unknown): string[] {
  if (!isPlainObject(document)) return [];
  return Object.entries(document).flatMap(([key, member]) =>
    isPlainObject(member) ? leafPaths(member).map((path) => `${key}.${path}`) : [key],
  );
}

/** Lays one document over another: objects merge, everything else replaces. */
export function deepMerge(base: unknown, over: unknown): unknown {
  if (over === undefined) return base;
  if (!isPlainObject(base) || !isPlainObject(over)) return over;
  const merged = new Map(Object.entries(base));
  for (const [key, member] of Object.entries(over)) {
    merged.set(key, deepMerge(merged.get(key), member));
  }
  return Object.fromEntries(merged);
}

const containerFor = (step: string | number) => (typeof step === "number" ? [] : {});

function isContainer(value: unknown): value is Record<string, unknown> | unknown[] {
  return typeof value === "object" && value !== null;
}

function memberAt(container: unknown, step: string | number): unknown {
  if (Array.isArray(container)) {
    const index = indexOf(step);
    return index === undefined ? undefined : container[index];
  }
  return isPlainObject(container) && Object.hasOwn(container, step) ? container[step] : undefined;
}

function indexOf(step: string | number): number | undefined {
  return /^\d+$/.test(String(step)) ? Number(step) : undefined;
}
