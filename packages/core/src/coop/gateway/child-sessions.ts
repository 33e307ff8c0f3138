import { isRecord } from "../../loose-values.ts";

const MAX_DEPTH = 16;

/** Sessions have such ids. A host could otherwise name things of this backend, and they'd count as its own. */
const SESSION_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

export const isSessionId = (id: unknown): id is string =>
  typeof id === "string" && SESSION_ID.test(id);

/** The sessions of sub-agents that a message, an event or a whole conversation names. */
export function childSessionIds(value: unknown): string[] {
  const found: string[] = [];
  const look = (inside: unknown, depth: number): void => {
    if (depth > MAX_DEPTH) return;
    if (Array.isArray(inside)) for (const item of inside) look(item, depth + 1);
    if (!isRecord(inside)) return;
    if (isSessionId(inside.childSessionId)) found.push(inside.childSessionId);
    if (inside.kind === "agent" && isSessionId(inside.sessionId)) found.push(inside.sessionId);
    for (const member of Object.values(inside)) look(member, depth + 1);
  };
  look(value, 0);
  return found;
}
