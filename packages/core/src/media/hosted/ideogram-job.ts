/** Ideogram's models differ in their routes, and in what these call the same thing. */
import { blackChanges } from "../masks/mask-forms.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { fileField, textFields } from "../requests/form-fields.ts";
import { type FormField, multipart } from "../requests/multipart.ts";

/**
 * The content type has to travel with its body: for a form it names the boundary that separates
 * the fields.
 */
export interface IdeogramJob {
  readonly route: string;
  readonly contentType: string;
  readonly body: string | Uint8Array<ArrayBuffer>;
}

/**
 * The exact match comes first and matters: "ideogram-4-5" is not "ideogram-4" and goes to
 * `newestJob`, as does any name that doesn't start with "ideogram-3".
 */
export function ideogramJob(request: ImageRequest): Promise<IdeogramJob> {
  if (request.model === "ideogram-4") return fourthJob(request);
  return request.model.startsWith("ideogram-3") ? thirdJob(request) : newestJob(request);
}

const SPEEDS = { draft: "turbo", standard: "default", high: "quality" } as const;

/**
 * Without a picture this sends JSON, with one a form to "remix". Only the first reference is used,
 * and a mask plays no part.
 */
async function fourthJob(request: ImageRequest): Promise<IdeogramJob> {
  const [image] = request.references;
  const look = { rendering_speed: SPEEDS[request.quality], resolution: sizeOf(request) };
  if (image) {
    return form("remix", request, [...textFields(look), fileField("image", image)]);
  }
  const { model, prompt, seed, count } = request;
  // `JSON.stringify` drops a seed or resolution that is undefined, and for a count of 1 the spread
  // adds nothing, so a plain request holds little more than prompt and speed.
  const body = { prompt, ...look, seed, ...(count > 1 && { num_images: count }) };
  return {
    route: `generate/${model}`,
    contentType: "application/json",
    body: JSON.stringify(body),
  };
}

async function thirdJob(request: ImageRequest): Promise<IdeogramJob> {
  const { references, mask, aspectRatio, negativePrompt } = request;
  const [image] = references;
  // A mask counts only together with a picture. This route gets neither the aspect ratio nor the
  // negative prompt, which are read further down for the other two.
  if (image && mask) {
    const marked = await blackChanges(mask);
    return form("inpaint", request, [fileField("image", image), fileField("mask", marked)]);
  }
  const look = textFields({ aspect_ratio: aspectRatio, negative_prompt: negativePrompt });
  return image
    ? form("remix", request, [...look, fileField("image", image)])
    : form("generate", request, look);
}

/**
 * Undefined leaves the field out, so the service's own setting holds for "standard".
 */
const QUALITIES = { draft: "medium", standard: undefined, high: "high" } as const;

async function newestJob(request: ImageRequest): Promise<IdeogramJob> {
  const { references, mask, transparent } = request;
  const [image, ...guides] = references;
  const quality = QUALITIES[request.quality];
  if (!image) {
    const background = transparent && "transparent";
    return form("generate", request, textFields({ quality, size: sizeOf(request), background }));
  }
  // The first reference is the picture to change and the rest are guides, repeated under one field
  // name: three references give one `image` and two `reference_images`. Size and background are
  // sent only when there is no picture.
  return form("precise-edit", request, [
    ...textFields({ quality }),
    fileField("image", image),
    ...guides.map((guide) => fileField("reference_images", guide)),
    ...(mask ? [fileField("mask", await blackChanges(mask))] : []),
  ]);
}

/**
 * Puts the shared fields before the action's own, and names the route after action and model, as
 * in "remix/ideogram-4". A count of 1 is left out, as in the JSON body.
 */
function form(action: string, request: ImageRequest, fields: readonly FormField[]): IdeogramJob {
  const { model, prompt, seed, count } = request;
  const shared = textFields({ prompt, seed, num_images: count > 1 ? count : undefined });
  return { route: `${action}/${model}`, ...multipart([...shared, ...fields]) };
}

/**
 * Needs both sides, so a missing or zero width or height leaves the size to the service.
 */
const sizeOf = ({ width, height }: ImageRequest) =>
  width && height ? `${width}x${height}` : undefined;
