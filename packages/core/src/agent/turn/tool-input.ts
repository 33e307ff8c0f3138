import {
  createValidatorCache,
  type ValidatorLookup,
} from "../../providers/tool-calls/tool-input-validator.ts";

const validatorFor: ValidatorLookup = createValidatorCache();

/** What is wrong with an input for a tool, as one text; null when the tool accepts it. */
export function inputProblems(tool: Parameters<ValidatorLookup>[0], input: unknown): string | null {
  const problems = validatorFor(tool)?.(input) ?? [];
  return problems.map(({ path, message }) => `${path || "input"} ${message}`).join("; ") || null;
}
