/** What a hosted model takes, as its service publishes it in JSON Schema. */
import { arr, isRecord, num, rec, str } from "../../loose-values.ts";

export interface SchemaField {
  readonly type?: string | undefined;
  readonly enum?: readonly (string | number)[] | undefined;
  readonly minimum?: number | undefined;
  readonly maximum?: number | undefined;
  readonly maxLength?: number | undefined;
  readonly default?: unknown;
}

/** The schemas that a `$ref` can name. */
export type Components = Readonly<Record<string, unknown>>;

/** References may go round in circles. */
const MAX_DEPTH = 4;

export function field(property: unknown, components: Components, depth = 0): SchemaField {
  const own = rec(property);
  const reference = str(own.$ref);
  const isDeep = depth >= MAX_DEPTH;
  if (reference !== undefined && !isDeep) {
    return field(referred(reference, components), components, depth + 1);
  }
  const [alternative] = [own.anyOf, own.oneOf, own.allOf]
    .flatMap(arr)
    .map(rec)
    .filter(({ type }) => type !== "null");
  const inner = alternative && !isDeep ? field(alternative, components, depth + 1) : {};
  const values = arr(own.enum).filter(
    (value) => typeof value === "string" || typeof value === "number",
  );
  return {
    type: str(own.type) ?? inner.type,
    enum: values.length > 0 ? values : inner.enum,
    minimum: num(own.minimum) ?? inner.minimum,
    maximum: num(own.maximum) ?? inner.maximum,
    maxLength: num(own.maxLength) ?? inner.maxLength,
    default: own.default ?? inner.default,
  };
}

export function referred(reference: string, components: Components): unknown {
  return components[reference.slice(reference.lastIndexOf("/") + 1)];
}

export interface InputFields {
  /** In the schema's order. */
  readonly fields: ReadonlyMap<string, SchemaField>;
  readonly required: readonly string[];
}

/** Nothing when the schema describes no properties. */
export function inputFields(schema: unknown, components: Components): InputFields | undefined {
  const { properties, required } = rec(schema);
  if (!isRecord(properties)) return undefined;
  const fields = Object.entries(properties).map(
    ([name, property]) => [name, field(property, components)] as const,
  );
  return { fields: new Map(fields), required: arr(required).map(String) };
}

/** A required field that a request says nothing about gets the schema's own value. */
export function addDefaults({ fields, required }: InputFields, body: Record<string, unknown>) {
  for (const name of required) {
    const value = fields.get(name)?.default;
    if (!Object.hasOwn(body, name) && value !== undefined) body[name] = value;
  }
}

/** Services also write numbers as text, and words such as "auto" among them. */
export function usableNumbers(values: readonly unknown[]): number[] {
  return values.flatMap((value) => {
    const number = typeof value === "string" ? Number(value) : num(value);
    return number !== undefined && number > 0 && Number.isFinite(number) ? number : [];
  });
}
