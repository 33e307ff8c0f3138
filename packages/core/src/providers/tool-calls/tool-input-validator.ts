import { Ajv, type ErrorObject, type ValidateFunction } from "ajv";
import { runBriefly } from "../../run-briefly.ts";
import type { JsonSchema } from "../model-adapter.ts";

/** A connector's schema can be made so that it never comes to an end. */
const MOST_CHECK_MS = 500;

/**
 * Stands for a call that couldn't be read out of a model's text. Its input holds what was wrong as
 * `error`, and the text as the model wrote it as `raw`.
 */
export const INVALID_TOOL_CALL = "__invalid_tool_call__";

export interface InputProblem {
  /** Where in the input it lies, such as "/questions/0"; empty for the whole input. */
  readonly path: string;
  readonly message: string;
}

/** Answers what is wrong with an input; nothing when it is valid. */
export type InputValidator = (input: unknown) => readonly InputProblem[];

/** Answers a tool's validator, or undefined when its schema can't be used: then any input passes. */
export type ValidatorLookup = (tool: {
  readonly inputSchema: JsonSchema;
}) => InputValidator | undefined;

/** Compiles each schema once, and forgets it with the schema. */
export function createValidatorCache(): ValidatorLookup {
  const known = new WeakMap<JsonSchema, { readonly validator: InputValidator | undefined }>();
  return ({ inputSchema }) => {
    let entry = known.get(inputSchema);
    if (!entry) {
      entry = { validator: compile(inputSchema) };
      known.set(inputSchema, entry);
    }
    return entry.validator;
  };
}

function compile(inputSchema: JsonSchema): InputValidator | undefined {
  // An unknown dialect would be refused, and an asynchronous validator accepts everything.
  const { $schema, $async, ...schema } = inputSchema;
  // An engine keeps all that it ever compiled, and connectors' schemas come anew with every run: so
  // each schema has its own. Without the check of the schema itself that costs next to nothing.
  const engine = new Ajv({
    strict: false,
    allErrors: true,
    validateFormats: false,
    logger: false,
    meta: false,
    validateSchema: false,
  });
  try {
    const validate = runBriefly(() => engine.compile(schema), MOST_CHECK_MS);
    return (input) => (isValid(validate, input) ? [] : (validate.errors ?? []).map(toProblem));
  } catch {
    return undefined;
  }
}

/** What can't be checked in time is left to the tool. */
function isValid(validate: ValidateFunction, input: unknown): boolean {
  try {
    return runBriefly(() => validate(input), MOST_CHECK_MS);
  } catch {
    return true;
  }
}

function toProblem({ instancePath, message = "is invalid", params }: ErrorObject): InputProblem {
  const unexpected: unknown = params.additionalProperty;
  const named = typeof unexpected === "string" ? `${message} ("${unexpected}")` : message;
  return { path: instancePath, message: named };
}
