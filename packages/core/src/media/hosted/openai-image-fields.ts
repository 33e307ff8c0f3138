/** How each service that copies OpenAI's API wants a picture described. */
import { dataUrl } from "../../providers/images/data-url.ts";
import type { ImageInput, ImageRequest } from "../media-adapter.ts";

export type ImageFields = Readonly<Record<string, unknown>>;

export function imageFields(preset: string | undefined, request: ImageRequest): ImageFields {
  const { model, prompt, count } = request;
  const fields = {
    model,
    prompt,
    ...(count > 1 && { n: count }),
    ...(FIELDS[preset ?? ""] ?? openAiFields)(request),
  };
  // A field without a value would be sent in a form as the word "undefined".
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
}

export const referenceUrl = ({ mime, bytes }: ImageInput) => dataUrl(mime, bytes);

type FieldsOf = (request: ImageRequest) => ImageFields;

const QUALITIES = { draft: "low", standard: "medium", high: "high" } as const;

const openAiFields: FieldsOf = ({ capabilities, width, height, ...request }) => ({
  ...(width && height && { size: `${width}x${height}` }),
  seed: request.seed,
  ...(capabilities.family === "gpt-image"
    ? {
        quality: QUALITIES[request.quality],
        ...(request.transparent && { background: "transparent", output_format: "png" }),
      }
    : { response_format: "b64_json" }),
});

const xaiFields: FieldsOf = ({ aspectRatio, sizeClass }) => ({
  response_format: "b64_json",
  aspect_ratio: aspectRatio,
  resolution: sizeClass,
});

const togetherFields: FieldsOf = (request) => {
  const { width, height, seed, negativePrompt, tuning } = request;
  return {
    response_format: "base64",
    output_format: "png",
    ...(width && height && { width, height }),
    seed,
    negative_prompt: negativePrompt,
    steps: tuning.steps,
    guidance_scale: tuning.guidance,
    ...togetherReferences(request),
  };
};

function togetherReferences({ model, references }: ImageRequest): ImageFields {
  const [first] = references;
  if (!first) return {};
  return /kontext/i.test(model)
    ? { image_url: referenceUrl(first) }
    : { reference_images: references.map(referenceUrl) };
}

const recraftFields: FieldsOf = ({ aspectRatio, seed, negativePrompt }) => ({
  response_format: "b64_json",
  image_format: "png",
  size: aspectRatio,
  random_seed: seed,
  negative_prompt: negativePrompt,
});

const FIELDS: Readonly<Record<string, FieldsOf>> = {
  xai: xaiFields,
  together: togetherFields,
  recraft: recraftFields,
};
