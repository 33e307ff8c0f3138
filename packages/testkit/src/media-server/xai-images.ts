/*
 * Answers picture requests for tests with one made picture in base64, after checking key, route
 * and body in that order. It keeps no state between requests. The table of image limits also
 * decides which models exist: a name that isn't in it is refused before the fields are looked at.
 */
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { unknownField } from "./scripted-answers.ts";

const FIELDS = "model prompt n response_format aspect_ratio resolution image images";

/** What only the newer of its models takes. */
const WIDEST = ["21:9", "5:2"];
const MOST_IMAGES = { "grok-imagine-image": 3, "grok-imagine-image-2.0": 5 };

/** xAI's API for pictures, whose models differ in what they take. */
export class XaiImages implements MediaService {
  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    if (headers.get("authorization") !== "Bearer right-key")
      return failed(401, "Incorrect API key");
    if (method !== "POST" || !/^\/v1\/images\/(?:generations|edits)$/.test(url.pathname)) {
      return failed(404, "Not found.");
    }
    const complaint = complaintOf(json);
    if (complaint) return failed(400, complaint);
    return Response.json({ data: [{ b64_json: madePng(8, 8).toString("base64") }] });
  }
}

function complaintOf(json: Readonly<Record<string, unknown>>): string | undefined {
  const { model, aspect_ratio: ratio, images } = json;
  // A Map has only the listed names, while a plain lookup would also find inherited ones such as
  // `constructor`.
  const most = new Map(Object.entries(MOST_IMAGES)).get(String(model));
  if (most === undefined) return `The model ${model} does not exist.`;
  const unknown = unknownField(Object.keys(json), FIELDS);
  if (unknown) return `unknown field \`${unknown}\``;
  const isOlder = model === "grok-imagine-image";
  if (isOlder && WIDEST.includes(String(ratio))) return `Invalid aspect ratio ${ratio}.`;
  // Only a list is counted: with a limit of 3, three images pass and a fourth is refused.
  return Array.isArray(images) && images.length > most
    ? `At most ${most} images are supported.`
    : undefined;
}

const failed = (status: number, error: string) => Response.json({ error }, { status });
