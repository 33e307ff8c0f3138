/*
 * Turns the JSON Schema of a connector's request into form fields, and the filled form back into
 * content to send. schemaFields decides what can be asked, fieldDefault gives each field its
 * starting value, and collectElicitationContent checks and converts the values at the end. The
 * schema comes in as unknown, so each level is read through helpers before use.
 */
import { asList, asRecord, asString, type ToolInput } from "../steps/tool-call-input.ts";

interface Option {
  readonly value: string;
  readonly label: string;
}

interface FieldBase {
  readonly name: string;
  readonly label: string;
  readonly required: boolean;
  readonly description?: string | undefined;
}

/**
 * `kind` decides which other properties exist, so check it before reading options or limits.
 */
type FieldKind =
  | { readonly kind: "choice"; readonly options: readonly Option[] }
  | { readonly kind: "choices"; readonly options: readonly Option[] }
  | { readonly kind: "boolean" }
  | {
      readonly kind: "number" | "integer";
      readonly minimum: number | undefined;
      readonly maximum: number | undefined;
    }
  | { readonly kind: "text"; readonly inputType: string; readonly maxLength: number | undefined };

/** One field of a form that a connector asks for. */
export type SchemaField = FieldBase & FieldKind;

/**
 * Numbers stay strings while they are edited and are converted on collection. Lists belong to
 * "choices", booleans to "boolean".
 */
export type FieldValue = string | boolean | readonly string[];

const formatInputTypes: Readonly<Record<string, string>> = {
  email: "email",
  uri: "url",
  date: "date",
  "date-time": "datetime-local",
};

/** The fields of a flat JSON Schema; what can't be asked for in a form is left out. */
export function schemaFields(schema: unknown): SchemaField[] {
  const { properties, required } = asRecord(schema);
  const names = asList(required);
  // flatMap lets a property vanish by returning an empty list, while the rest keep the order of
  // the schema.
  return Object.entries(asRecord(properties)).flatMap(([name, value]) => {
    const property = asRecord(value);
    const kind = fieldKind(property);
    if (!kind) return [];
    const base: FieldBase = {
      name,
      label: asString(property.title) || name,
      required: names.includes(name),
      description: asString(property.description) || undefined,
    };
    return [{ ...base, ...kind }];
  });
}

/**
 * Options are looked for before the plain type, so a string with an enum becomes a choice and not
 * a text field. A list can be asked for when its items have options. Null means that the form has
 * no field for the property.
 */
function fieldKind(property: ToolInput): FieldKind | null {
  const { type, minimum, maximum, maxLength, format } = property;
  const itemOptions = type === "array" ? schemaOptions(asRecord(property.items)) : [];
  if (itemOptions.length) return { kind: "choices", options: itemOptions };
  const options = schemaOptions(property);
  if (options.length) return { kind: "choice", options };
  switch (type) {
    case "boolean":
      return { kind: "boolean" };
    case "number":
    case "integer":
      return { kind: type, minimum: numberOf(minimum), maximum: numberOf(maximum) };
    case "string": {
      // An unknown or missing format falls back to a plain text field.
      const inputType = formatInputTypes[asString(format)] ?? "text";
      return { kind: "text", inputType, maxLength: numberOf(maxLength) };
    }
    default:
      return null;
  }
}

const numberOf = (value: unknown) => (typeof value === "number" ? value : undefined);

/**
 * Reads both ways a schema can list options: an enum with labels in a parallel enumNames, or
 * oneOf/anyOf entries. An entry with const 1 and title "Low" gives value "1" and label "Low";
 * without a title the value is its own label.
 */
function schemaOptions(property: ToolInput): Option[] {
  const names = asList(property.enumNames);
  if (Array.isArray(property.enum))
    return property.enum.map((value, index) => ({
      value: String(value),
      label: asString(names[index]) || String(value),
    }));
  return asList(property.oneOf ?? property.anyOf).map((entry) => {
    const { const: value, title } = asRecord(entry);
    return { value: String(value), label: asString(title) || String(value) };
  });
}

/**
 * Gives the kind of value that the field edits: a boolean, a list of strings or a string. A
 * default of 0 becomes "0", and a missing one leaves the field empty.
 */
export function fieldDefault({ name, kind }: SchemaField, schema: unknown): FieldValue {
  const value = asRecord(asRecord(asRecord(schema).properties)[name]).default;
  if (kind === "boolean") return value === true;
  if (kind === "choices") return asList(value).map(String);
  return value === undefined || value === null ? "" : String(value);
}

type Content = Record<string, string | number | boolean | string[]>;

/** What the form says; null while it isn't valid. */
export function collectElicitationContent(
  fields: readonly SchemaField[],
  values: Readonly<Record<string, FieldValue>>,
): Content | null {
  const content: Content = {};
  for (const { name, kind, required } of fields) {
    // A field without a value counts as empty text.
    const value = values[name] ?? "";
    // False is an answer, so a required checkbox may stay unticked. Text of spaces alone counts as
    // empty.
    const isEmpty =
      typeof value === "boolean"
        ? false
        : typeof value === "string"
          ? !value.trim()
          : !value.length;
    if (isEmpty) {
      // An empty optional field is left out of the content altogether.
      if (required) return null;
    } else if (kind === "number" || kind === "integer") {
      const number = Number(value);
      // Number gives NaN for text that isn't a number, which fails both checks. "3.5" passes for a
      // number but not for an integer, and one bad field makes the whole form invalid.
      if (!(kind === "integer" ? Number.isInteger(number) : Number.isFinite(number))) return null;
      content[name] = number;
    } else content[name] = typeof value === "object" ? [...value] : value;
  }
  return content;
}
