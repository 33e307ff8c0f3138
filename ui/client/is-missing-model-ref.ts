/** Whether a model was chosen that is no longer there. */
export const isMissingModelRef = (
  ref: string | null | undefined,
  models: readonly { readonly ref: string }[],
) => Boolean(ref) && !models.some((model) => model.ref === ref);
