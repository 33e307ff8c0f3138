/** Each workflow is a model of its provider, by an id that no file has. */
const WORKFLOW_PREFIX = "workflow:";

export const workflowModelId = ({ id }: { readonly id: string }): string => WORKFLOW_PREFIX + id;

export function workflowIdOf(modelId: string): string | undefined {
  return modelId.startsWith(WORKFLOW_PREFIX) ? modelId.slice(WORKFLOW_PREFIX.length) : undefined;
}
