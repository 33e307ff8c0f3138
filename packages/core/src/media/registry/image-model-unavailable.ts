/** A media model or provider that can't be used. The message is for people. */
export class ImageModelUnavailable extends Error {
  override readonly name = "ImageModelUnavailable";
}

/** Also said of models that the person may not know of. */
export const noSuchModel = (ref: string) =>
  new ImageModelUnavailable(`There's no image model "${ref}".`);

export const notListed = (providerName: string, modelId: string) =>
  new ImageModelUnavailable(
    `${providerName} has no model "${modelId}". Refresh it in Settings if it was just added.`,
  );
