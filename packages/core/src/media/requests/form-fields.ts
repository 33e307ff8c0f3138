import type { ImageInput } from "../media-adapter.ts";
import type { FormField } from "./multipart.ts";

/** In the order given, without those that have no value. */
export function textFields(
  values: Readonly<Record<string, string | number | undefined>>,
): FormField[] {
  return Object.entries(values).flatMap(([name, value]) =>
    value === undefined ? [] : { name, value: String(value) },
  );
}

export function fileField(name: string, { name: filename, mime, bytes }: ImageInput): FormField {
  return { name, filename, mime, bytes };
}
