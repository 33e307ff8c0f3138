import { randomUUID } from "node:crypto";

/** The id of a new row: a random version-4 UUID. */
export const newId = (): string => randomUUID();
