import type { SecretSummary } from "@velmora/protocol/workspaces";

const HIDDEN = "••••";
const environmentReference = /^\$\{[A-Za-z_]\w*(:-[^}]*)?\}$/;

/** How a stored key is shown: its last characters at most; undefined when there is none. */
export function storedKeyHint(
  value: string | null | undefined,
  secrets: readonly Pick<SecretSummary, "id" | "masked">[] = [],
): string | undefined {
  if (!value) return undefined;
  const secretId = /^\$\{secret:([^}]*)\}$/.exec(value)?.[1];
  if (secretId !== undefined) return secrets.find(({ id }) => id === secretId)?.masked ?? HIDDEN;
  return environmentReference.test(value) ? value : HIDDEN;
}
