import { cutText } from "../cut-text.ts";

/** Characters that no reader sees, or that turn the text around them. */
const CONTROLS = /[\u0000-\u001f\u007f-\u009f\u200b-\u200f\u2028-\u202e\u2066-\u2069]/g;

/** Text from a page of strangers on one line, at most so long. */
export function clean(text: string | undefined, max: number): string {
  return cutShort(oneLine((text ?? "").replace(CONTROLS, " ")), max);
}

/** Ends a longer text with "…", which counts too. */
export const cutShort = (text: string, max: number): string =>
  text.length > max ? `${cutText(text, max - 1).trimEnd()}…` : text;

export const oneLine = (text: string): string => text.replace(/\s+/g, " ").trim();

export const withoutTags = (text: string): string => text.replace(/<[^<>]*>/g, "");
