/** What a ComfyUI server says of a job that went wrong, in words for people. */
import type { MessageError } from "@velmora/protocol/messages";
import { cutText } from "../../cut-text.ts";
import { arr, isRecord, rec, str } from "../../loose-values.ts";
import { redact } from "../../providers/redact.ts";
import type { ImageInstance } from "../media-adapter.ts";

/** A job that the server didn't take. */
export function promptError(instance: ImageInstance, body: unknown): MessageError {
  const { node_errors, error } = rec(body);
  // The errors of nodes come first, as they say which input is wrong. An object's integer keys are
  // walked in ascending order, so node 2 is told before node 10.
  const lines = Object.values(rec(node_errors)).flatMap((node) => {
    const { class_type, errors } = rec(node);
    return arr(errors).map((item) => nodeError(str(class_type) ?? "A node", rec(item)));
  });
  // Nodes of one class often fail in the same way, and the set leaves one sentence of each kind in
  // the order of first appearance.
  if (lines.length > 0) return failed(instance, [...new Set(lines)].join(". "));

  const { type, details, message, extra_info } = rec(error);
  if (type === "missing_node_type") {
    const node = str(rec(extra_info).class_type) ?? "node of the kind this needs";
    return failed(
      instance,
      `${instance.name} has no ${node}. Install it on the server, or update ComfyUI.`,
    );
  }
  // The error may be an object or plain text. Details are preferred, but when they are blank
  // `firstLine` gives an empty string and the message is used.
  const told = isRecord(error) ? firstLine(details) || firstLine(message) : firstLine(error);
  return failed(instance, `${instance.name} refused the job${told ? `: ${told}` : "."}`);
}

/** The inputs that name a model file, such as "ckpt_name", "clip_name2" and "vae". */
const FILE_INPUT =
  /^(?:ckpt|unet|vae|clip|lora|model|control_net|upscale_model|style_model)(?:_name)?\d*$/;

/**
 * Puts one complaint about a node into words. A value that isn't listed means a missing file when
 * the input is one like "clip_name2", but a wrong setting when it is one like "sampler_name".
 */
function nodeError(className: string, item: Readonly<Record<string, unknown>>): string {
  const { input_name, received_value } = rec(item.extra_info);
  const input = str(input_name) ?? "";
  if (item.type === "value_not_in_list") {
    const received = textOf(received_value);
    return FILE_INPUT.test(input)
      ? `Missing model ${received}`
      : `${className}: "${received}" isn't a valid ${input}`;
  }
  if (item.type === "required_input_missing") {
    return `${className} is missing its ${input} input`;
  }
  const details = firstLine(item.details);
  return `${className}: ${str(item.message) ?? "not valid"}${details && ` (${details})`}`;
}

/**
 * `String` would turn an object into "[object Object]", so objects are shown as JSON.
 */
const textOf = (value: unknown): string =>
  typeof value === "object" ? JSON.stringify(value) : String(value);

/**
 * The word boundaries around "oom" keep words such as "room" from matching.
 */
const OUT_OF_MEMORY =
  /out of memory|outofmemory|\boom\b|failed to allocate|allocation on device|not enough memory/i;
const MISSING_FILE = /FileNotFoundError|no such file/i;

/** A job that failed while it ran. */
export function executionError(
  instance: ImageInstance,
  { exception_message, exception_type, node_type }: Readonly<Record<string, unknown>>,
): MessageError {
  const { name } = instance;
  const node = str(node_type) ?? "A node";
  const kind = str(exception_type) ?? "";
  // Either the type or the message may give the cause away, so both are searched, and the whole
  // message rather than the first line that is shown.
  const told = `${kind} ${str(exception_message) ?? ""}`;
  const detail = firstLine(exception_message);
  // This comes before the check for files, so a text that matches both is told as a lack of
  // memory.
  if (OUT_OF_MEMORY.test(told)) {
    return failed(
      instance,
      `The GPU on ${name} ran out of memory. Close other models that are using it, or ask for a smaller image or fewer at once.`,
    );
  }
  if (MISSING_FILE.test(told)) {
    return failed(instance, `${node} can't find a file on ${name}: ${detail}`);
  }
  // With no message, the type stands in for it, as in "A node failed on Painter: KeyError".
  return failed(instance, `${node} failed on ${name}: ${detail || kind || "no details"}`);
}

export const interruptedError = (instance: ImageInstance): MessageError =>
  failed(instance, `This job was stopped on ${instance.name} itself.`);

export const stalledError = (instance: ImageInstance): MessageError =>
  failed(
    instance,
    `${instance.name} isn't starting jobs: this one was next in line with nothing else running. Restart ComfyUI and try again.`,
  );

/**
 * Unlike the errors made by `failed`, this one may be retried: the job is gone, and nothing says
 * that it was at fault.
 */
export const vanishedError = ({ name }: ImageInstance): MessageError => ({
  code: "provider_error",
  message: `${name} dropped this job from its queue, or restarted.`,
  retryable: true,
});

/**
 * Server texts can repeat the instance's key, so messages are redacted here, after they are put
 * together.
 */
export const failed = (instance: ImageInstance, message: string): MessageError => ({
  code: "provider_error",
  message: redact(message, instance),
  retryable: false,
});

const MAX_DETAIL = 300;

/** Exceptions of Python go on for pages. */
function firstLine(text: unknown): string {
  // Trimming before the split keeps a leading line break from giving an empty first line. Trimming
  // again removes what is left at the line's end, such as a carriage return.
  const [line = ""] = (str(text) ?? "").trim().split("\n", 1);
  const told = line.trim();
  return told.length > MAX_DETAIL ? `${cutText(told, MAX_DETAIL)}…` : told;
}
