/*
 * Shows a model's name followed by its provider in muted text.
 */
import type { ModelNames } from "./use-model-names.ts";

export function ModelName({ model, provider }: ModelNames) {
  return (
    <>
      {model} <span className="text-sm text-muted">{provider}</span>
    </>
  );
}
