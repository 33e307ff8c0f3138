import { arr, isRecord, rec, str, strings } from "../../loose-values.ts";

/** What a server tells of its node classes. Those that it lacks are absent. */
export type NodeInfo = ReadonlyMap<string, NodeEntry>;

export type NodeEntry = Readonly<Record<string, unknown>>;

/** The texts that an input of a node can have; none where it takes anything else. */
export function choices(entry: NodeEntry | undefined, input: string): string[] {
  return choicesOf(inputSpec(entry, input));
}

/** A spec is `[type or choices, options]`. */
export function inputSpec(entry: NodeEntry | undefined, input: string): unknown {
  const { required, optional } = rec(entry?.input);
  const holder = [required, optional].find(
    (inputs) => isRecord(inputs) && Object.hasOwn(inputs, input),
  );
  return rec(holder)[input];
}

export function choicesOf(spec: unknown): string[] {
  const [type, options] = arr(spec);
  return strings(type === "COMBO" ? rec(options).options : type);
}

/** "COMBO" also where the choices stand in the place of the type. */
export function typeOf(spec: unknown): string | undefined {
  const [type] = arr(spec);
  return Array.isArray(type) ? "COMBO" : str(type);
}

export const optionsOf = (spec: unknown): Readonly<Record<string, unknown>> => rec(arr(spec)[1]);
