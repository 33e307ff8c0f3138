/*
 * Translates between fal's input schemas and this program's terms for pictures. In one direction a
 * schema's fields tell what a model can do, on top of what the catalog knows by its name. In the
 * other a request is turned into a job's input that holds only fields which the schema has. Both
 * work without a schema, and then rely on the catalog or on a general set of fields.
 */
import type { ImageCapabilities, ImageSizes } from "@velmora/protocol/images";
import { dataUrl } from "../../providers/images/data-url.ts";
import { aspect, lookUp } from "../catalog/capability-table.ts";
import { FAL_MODELS } from "../catalog/fal-models.ts";
import {
  addDefaults,
  type InputFields,
  inputFields,
  type SchemaField,
} from "../hosted/input-schema.ts";
import { closestRatio } from "../image-sizes.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { falInputs } from "./fal-video-schema.ts";

/** @param entry of fal's model search, with the model's OpenAPI document */
export const falImageSchema = (entry: unknown) => falInputs(entry, inputFields);

/** @param schema where it could be read: the model's name tells the rest */
export function falImageCapabilities(id: string, schema?: InputFields): ImageCapabilities {
  const known = lookUp(FAL_MODELS, id);
  if (!schema) return known;
  const { fields } = schema;
  // Either image field is enough for editing. A model with the list takes at least 4 references,
  // one with the single field takes 1, and one that can't edit takes 0.
  const edit = known.edit || fields.has("image_urls") || fields.has("image_url");
  return {
    ...known,
    sizes: sizesOf(schema, known.sizes),
    maxCount: fields.has("num_images") ? (fields.get("num_images")?.maximum ?? known.maxCount) : 1,
    edit,
    maxReferences: fields.has("image_urls") ? Math.max(known.maxReferences, 4) : Number(edit),
    seed: fields.has("seed"),
    negativePrompt: fields.has("negative_prompt"),
  };
}

function sizesOf({ fields }: InputFields, known: ImageSizes): ImageSizes {
  // A model with this field takes width and height directly, so the sizes from the catalog hold.
  if (fields.has("image_size")) return known;
  const ratios = ratiosOf(fields.get("aspect_ratio"));
  // With neither a size nor ratios to choose from, one square size is offered.
  if (ratios.length === 0) return { kind: "fixed", list: [{ width: 1024, height: 1024 }] };
  // Only 1k and 2k pass, in either case, so "4k" or "720p" isn't offered.
  const classes = valuesOf(fields.get("resolution")).filter((name) => /^[12]k$/i.test(name));
  return aspect(ratios, classes);
}

const valuesOf = (field: SchemaField = {}) => (field.enum ?? []).map(String);

/** Among them are also words such as "auto". */
const ratiosOf = (field?: SchemaField) =>
  valuesOf(field).filter((ratio) => /^[\d.]+:[\d.]+$/.test(ratio));

/** The input of a job, with the fields alone that its model takes. */
export function falImageBody(schema: InputFields | undefined, request: ImageRequest): object {
  const { prompt, width, height, count, seed, tuning } = request;
  const images = request.references.map(({ mime, bytes }) => dataUrl(mime, bytes));
  const ratios = ratiosOf(schema?.fields.get("aspect_ratio"));
  // Needs both sides. A lone width or height is dropped, and no ratio can be derived from it.
  const size = width && height ? { width, height } : undefined;
  const wanted = {
    image_size: size,
    // A job may have been fitted before the model's schema could be read.
    aspect_ratio: request.aspectRatio ?? (size && closestRatio(ratios, size.width / size.height)),
    resolution: request.sizeClass,
    num_images: count > 1 ? count : undefined,
    seed,
    negative_prompt: request.negativePrompt || undefined,
    num_inference_steps: tuning.steps,
    guidance_scale: tuning.guidance,
    image_urls: images.length > 0 ? images : undefined,
    image_url: schema?.fields.has("image_urls") ? undefined : images[0],
    output_format: "png",
  };
  // The prompt is set first and isn't checked against the schema.
  const body: Record<string, unknown> = { prompt };
  for (const [name, value] of Object.entries(wanted)) {
    // Without a schema the pictures go out as a list, and the single field is left out so that the
    // first isn't sent twice.
    const isTaken = schema ? schema.fields.has(name) : name !== "image_url";
    if (isTaken && value !== undefined) body[name] = value;
  }
  // Comes last, when the body already holds what the request chose.
  if (schema) addDefaults(schema, body);
  return body;
}
