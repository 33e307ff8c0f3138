/*
 * Checks the provider form field by field and collects the messages, so that all problems show at
 * once. An empty result means that the form can be saved as far as these checks go. What is
 * already stored or taken comes in from the caller.
 */
import { ProviderId } from "@velmora/protocol/models";
import { parseQueueLimit } from "./parse-queue-limit.ts";
import {
  formNeedsKey,
  type HeaderRow,
  type ProviderForm,
  providerFormLabel,
} from "./provider-form.ts";

export type ProviderFormErrors = Partial<Record<keyof ProviderForm, string>>;

interface Surroundings {
  taken: ReadonlySet<string>;
  editing: boolean;
  hasStoredKey: boolean;
}

/** One message for each field that can't stay as it is. */
export function validateProviderForm(form: ProviderForm, at: Surroundings): ProviderFormErrors {
  const errors: ProviderFormErrors = {};
  if (!form.name.trim()) errors.name = "Enter a name.";
  if (!ProviderId.safeParse(form.id).success)
    errors.id = "Use lowercase letters, digits and dashes, starting with a letter or digit.";
  else if (!at.editing && at.taken.has(form.id))
    errors.id = "Another provider already uses this id.";
  if (!isHttpUrl(form.baseUrl.trim()))
    errors.baseUrl = "Enter a URL starting with http:// or https://.";
  // A key may be typed in, come from the environment, or already be stored; the stored one counts
  // only while editing.
  const hasKey = form.apiKey.trim() || form.apiKeyFromEnv || (at.editing && at.hasStoredKey);
  if (formNeedsKey(form) && !hasKey) errors.apiKey = `${providerFormLabel(form)} needs an API key.`;
  const headers = headersError(form.headers);
  if (headers) errors.headers = headers;
  if (parseQueueLimit(form.parallelRequests, 64) === "invalid")
    errors.parallelRequests = "Leave empty for automatic, or enter 1 to 64.";
  if (parseQueueLimit(form.modelsAtOnce, 16) === "invalid")
    errors.modelsAtOnce = "Leave empty for automatic, or enter 1 to 16.";
  const memory = Number(form.vramGB);
  // Blank is allowed and skips the check, since Number would make it 0. Letters give NaN, which
  // fails both comparisons and so gets the message.
  if (form.vramGB.trim() && !(memory > 0 && memory <= 1_048_576))
    errors.vramGB =
      "Leave empty for the default context, or enter available memory in GB (greater than 0).";
  return errors;
}

export function isHttpUrl(text: string): boolean {
  // Gives null instead of throwing when the text is no URL.
  const url = URL.parse(text);
  return Boolean(url?.host) && (url?.protocol === "http:" || url?.protocol === "https:");
}

const headerName = /^[\w!#$%&'*+\-.^`|~]+$/;

function headersError(rows: readonly HeaderRow[]): string | undefined {
  // Rows left wholly blank are ignored, but a value without a name is kept and fails the pattern.
  // Lowercasing makes "X-Key" and "x-key" count as the same header.
  const names = rows
    .filter(({ name, value }) => name.trim() || value)
    .map(({ name }) => name.trim().toLowerCase());
  if (!names.every((name) => headerName.test(name)))
    return "Header names can’t be empty or contain spaces.";
  if (new Set(names).size < names.length) return "Each header can only be set once.";
  return undefined;
}
