/** What all of Google's routes for media share. */
import { jsonHeaders } from "../../providers/http/provider-request.ts";
import type { ImageInstance } from "../media-adapter.ts";

/** The address before the API's version, which differs between the routes. */
export function geminiRoot({ baseUrl }: ImageInstance): string {
  return baseUrl.replace(/\/v1(?:beta)?$/, "");
}

export function geminiHeaders(instance: ImageInstance): Record<string, string> {
  return jsonHeaders(instance, instance.apiKey ? { "x-goog-api-key": instance.apiKey } : {});
}
