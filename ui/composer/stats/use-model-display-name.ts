import { parseModelRef } from "@velmora/protocol/models";
import { useModels } from "../../client/model-queries.ts";

/** What a model is called, also one that is gone. */
export function useModelDisplayName(): (ref: string) => string {
  const { data: models = [] } = useModels();
  return (ref) =>
    models.find((model) => model.ref === ref)?.displayName ?? parseModelRef(ref)?.modelId ?? ref;
}
