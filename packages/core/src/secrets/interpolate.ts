/** The answer of an `env` resolver that keeps a reference for somebody else to fill in. */
export const AS_WRITTEN = Symbol("as written");

export interface Resolvers {
  secret(id: string): Promise<string | undefined>;
  /** Undefined when the variable isn't set: then the reference's own default counts. */
  env(name: string): string | undefined | typeof AS_WRITTEN;
}

export interface Interpolated {
  readonly value: string;
  /** What nothing was found for: names of variables, and ids of secrets behind "secret:". */
  readonly missing: string[];
}

/** `${secret:id}`, `${NAME}` and `${NAME:-default}`. */
const PATTERN = /\$\{(?:secret:([\w.-]+)|([A-Za-z_]\w*)(?::-([^}]*))?)\}/g;

/** Fills the references in a text. What is put in isn't searched for references again. */
export async function interpolate(text: string, resolvers: Resolvers): Promise<Interpolated> {
  const found = new Map<string, string>();
  const missing: string[] = [];
  for (const [reference, secretId, name = "", fallback] of text.matchAll(PATTERN)) {
    if (found.has(reference)) continue;
    const value =
      secretId === undefined ? (resolvers.env(name) ?? fallback) : await resolvers.secret(secretId);
    if (value === undefined) missing.push(secretId === undefined ? name : `secret:${secretId}`);
    found.set(reference, value === AS_WRITTEN ? reference : (value ?? ""));
  }
  return { value: text.replace(PATTERN, (reference) => found.get(reference) ?? ""), missing };
}

/** The ids of the secrets that a text refers to, in order and with repeats. */
export function secretRefs(text: string): string[] {
  return [...text.matchAll(PATTERN)].flatMap(([, secretId]) => secretId ?? []);
}
