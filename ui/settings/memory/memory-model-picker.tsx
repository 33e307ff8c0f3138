/*
 * Connects the app's model picker to the state of `useMemoryModel`, the same hook from which the
 * memory import takes its model, so a choice made here also decides what an import sends.
 */
import { useMemoryModel } from "../../client/memory-model.ts";
import { ModelPicker } from "../../composer/models/model-picker.tsx";

export function MemoryModelPicker({ disabled }: { disabled?: boolean }) {
  const { model, label, choose } = useMemoryModel();
  return (
    <ModelPicker
      value={model}
      label={label}
      onChange={choose}
      automatic={{ label: "Default", description: "The small model, else your default model" }}
      aria-label={`Model: ${label}`}
      {...(disabled !== undefined && { disabled })}
    />
  );
}
