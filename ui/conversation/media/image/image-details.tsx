/*
 * Lists what is known about a generated picture, facts in rows and the prompts as texts below
 * them. It keeps no state and takes everything from the picture's record, except for a size that
 * was measured when the picture loaded.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { MakingRows, MediaDetailRow, MediaDetails, MediaDetailText } from "../media-details.tsx";
import { type MediaShape, recordedShape } from "../media-shape.ts";

interface Props {
  image: GeneratedImageMeta;
  /** The size that the shown picture turned out to have. */
  loaded: MediaShape | undefined;
}

export function ImageDetails({ image, loaded }: Props) {
  // The recorded size wins over the measured one. With neither, the row for the size gets no
  // content.
  const size = recordedShape(image) ?? loaded;
  return (
    <MediaDetails
      rows={
        <>
          <MediaDetailRow label="Model">{image.modelName}</MediaDetailRow>
          <MediaDetailRow label="Size">{size && `${size.width} × ${size.height}`}</MediaDetailRow>
          <MakingRows media={image} />
        </>
      }
    >
      <MediaDetailText label="Prompt" text={image.prompt} />
      <MediaDetailText label="Reworded by the service" text={image.revisedPrompt} />
      <MediaDetailText label="Negative prompt" text={image.negativePrompt} />
    </MediaDetails>
  );
}
