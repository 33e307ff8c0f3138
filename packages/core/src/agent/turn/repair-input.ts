import { cutText } from "../../cut-text.ts";
import { isPlainObject } from "../../json-path.ts";
import { parseJson } from "../../loose-values.ts";
import type { JsonSchema } from "../../providers/model-adapter.ts";

/** Texts that may be this short are labels, which lose nothing by a cut. */
const LABEL_MAX_CHARS = 24;

/**
 * Mends the slips that models make again and again in the input of a tool: a flag without its dash
 * (`i` for `-i`), a label that is a little too long, a list or object written as text. Answers a
 * copy, or undefined when there was nothing of the kind.
 */
export function parseStringifiedArgs(
  input: unknown,
  schema: JsonSchema,
): Record<string, unknown> | undefined {
  if (!isPlainObject(input)) return undefined;
  const properties = schemasIn(schema.properties);
  const repaired = Object.entries(input).map(([key, value]) => {
    const name = withDash(key, input, properties);
    const property = properties.get(name);
    return [name, property ? parsed(shortened(value, property), property) : value] as const;
  });
  const changed = repaired.some(
    ([name, value]) => !Object.hasOwn(input, name) || value !== input[name],
  );
  return changed ? Object.fromEntries(repaired) : undefined;
}

function withDash(
  key: string,
  input: Record<string, unknown>,
  properties: ReadonlyMap<string, JsonSchema>,
): string {
  const dashed = `-${key}`;
  const isMeant = !properties.has(key) && properties.has(dashed) && !Object.hasOwn(input, dashed);
  return isMeant ? dashed : key;
}

/** The same value with its labels cut; one without labels that are too long is answered itself. */
function shortened(value: unknown, schema: JsonSchema): unknown {
  if (typeof value === "string") {
    const { maxLength } = schema;
    const isLabel = typeof maxLength === "number" && maxLength <= LABEL_MAX_CHARS;
    if (!isLabel || value.length <= maxLength) return value;
    return `${cutText(value, Math.max(0, maxLength - 1)).trimEnd()}…`;
  }
  if (Array.isArray(value)) {
    const { items } = schema;
    if (!isPlainObject(items)) return value;
    const elements = value.map((element) => shortened(element, items));
    return elements.some((element, index) => element !== value[index]) ? elements : value;
  }
  if (!isPlainObject(value)) return value;
  const properties = schemasIn(schema.properties);
  const members = Object.entries(value).map(([key, member]) => {
    const property = properties.get(key);
    return [key, property ? shortened(member, property) : member] as const;
  });
  return members.some(([key, member]) => member !== value[key])
    ? Object.fromEntries(members)
    : value;
}

function parsed(value: unknown, { type }: JsonSchema): unknown {
  if (typeof value !== "string" || (type !== "array" && type !== "object")) return value;
  const meant = parseJson(value);
  const fits = type === "array" ? Array.isArray(meant) : isPlainObject(meant);
  return fits ? meant : value;
}

const schemasIn = (properties: unknown): ReadonlyMap<string, JsonSchema> =>
  new Map(
    Object.entries(isPlainObject(properties) ? properties : {}).filter(
      (entry): entry is [string, JsonSchema] => isPlainObject(entry[1]),
    ),
  );
