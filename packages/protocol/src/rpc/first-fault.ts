import type { z } from "zod";

/**
 * For what strangers send: `schema.safeParse(value, FIRST_FAULT)` ends at the first fault. A message
 * may have a million, and to describe them all would keep everybody else waiting for seconds.
 */
export const FIRST_FAULT: z.core.ParseContextInternal<z.core.$ZodIssue> = { abortEarly: true };
