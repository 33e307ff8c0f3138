import { z } from "zod";
import type { JsonObject } from "./json.ts";
import { invalid, type ServiceError } from "./service.ts";

/** The first thing in a body that its schema doesn't allow, as a refusal that names the place. */
export function schemaRefusal(schema: z.ZodType, body: JsonObject): ServiceError | undefined {
  const issue = schema.safeParse(body).error?.issues[0];
  return issue && invalid(deepest(issue));
}

/** For a value that may have several forms, the complaint of the form that came furthest says most. */
function deepest(issue: z.core.$ZodIssue, above: PropertyKey[] = []): string {
  const path = [...above, ...issue.path];
  if (issue.code === "invalid_union") {
    const inner = issue.errors
      .flat()
      .sort((one, other) => other.path.length - one.path.length)
      .at(0);
    if (inner) return deepest(inner, path);
  }
  return `${path.join(".")}: ${issue.message}`;
}

export const ToolName = z.string().regex(/^[a-zA-Z0-9_-]{1,64}$/);

export const ToolSchema = z.looseObject({ type: z.literal("object") });

export const NotEmpty = z.string().min(1, "text content must be non-empty");

/** Arguments in a history: text that holds a JSON object. */
export const ArgumentsText = z.string().refine(holdsObject, "arguments must be a JSON object");

function holdsObject(text: string): boolean {
  try {
    return z.record(z.string(), z.unknown()).safeParse(JSON.parse(text)).success;
  } catch {
    return false;
  }
}
