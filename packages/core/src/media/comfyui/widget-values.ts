import { isRecord, rec, strings } from "../../loose-values.ts";
import { inputSpec, type NodeEntry, optionsOf, typeOf } from "./node-info.ts";
import { betterAsApi } from "./workflow-refused.ts";

interface Widget {
  readonly name: string;
  readonly type: string;
  readonly isRequired: boolean;
  readonly options: Readonly<Record<string, unknown>>;
}

/** The types of inputs that people set on the node itself, and what they set there. */
const WIDGET_TYPES: ReadonlyMap<string, string> = new Map([
  ["INT", "number"],
  ["FLOAT", "number"],
  ["STRING", "string"],
  ["BOOLEAN", "boolean"],
  ["COMBO", "string"],
]);

const CONTROL_VALUES: ReadonlySet<unknown> = new Set([
  "fixed",
  "increment",
  "decrement",
  "randomize",
]);

/**
 * A node's settings by name. The page saves a bare list, in which some settings are followed by one
 * of the page's own.
 */
export function widgetValues(
  type: string,
  saved: unknown = [],
  entry: NodeEntry = {},
): Record<string, unknown> {
  const unreadable = () => betterAsApi(`Velmora can't read the ${type} node's settings reliably.`);
  if (!Array.isArray(saved)) throw unreadable();
  const left: unknown[] = [...saved];
  const values: Record<string, unknown> = {};
  for (const widget of widgetInputs(entry)) {
    if (left.length === 0) {
      if (widget.isRequired) throw unreadable();
      continue;
    }
    const value = left.shift();
    if (typeof value !== WIDGET_TYPES.get(widget.type)) throw unreadable();
    values[widget.name] = value;
    if (hasControl(widget) && CONTROL_VALUES.has(left[0])) left.shift();
    if (widget.options.image_upload && left[0] === "image") left.shift();
  }
  if (left.length > 0) throw unreadable();
  return values;
}

/** Whether the page can change the value by itself after each run. */
const hasControl = ({ name, type, options }: Widget): boolean =>
  options.control_after_generate === true ||
  (type === "INT" && (name === "seed" || name === "noise_seed"));

function widgetInputs(entry: NodeEntry): Widget[] {
  const { required, optional } = rec(entry.input);
  const order = rec(entry.input_order);
  return [
    ...inOrder(order.required, required).map((name) => ({ name, isRequired: true })),
    ...inOrder(order.optional, optional).map((name) => ({ name, isRequired: false })),
  ].flatMap(({ name, isRequired }) => {
    const spec = inputSpec(entry, name);
    const type = typeOf(spec);
    const options = optionsOf(spec);
    const isWidget = type !== undefined && WIDGET_TYPES.has(type) && !options.forceInput;
    return isWidget ? { name, type, isRequired, options } : [];
  });
}

function inOrder(order: unknown, inputs: unknown): string[] {
  const names = strings(order);
  if (names.length > 0) return names;
  return isRecord(inputs) ? Object.keys(inputs) : [];
}
