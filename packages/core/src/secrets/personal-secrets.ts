/** The kinds of secrets that belong to one person; their ids begin with the kind and "-user-". */
const PERSONAL_KINDS = ["github", "ssh", "connector", "mcp-oauth", "provider"] as const;

export function isPersonalSecret(id: string): boolean {
  return PERSONAL_KINDS.some((kind) => id.startsWith(`${kind}-user-`));
}

export function personalSecretOf(id: string, userId: string): boolean {
  return PERSONAL_KINDS.some((kind) => id.startsWith(`${kind}-user-${userId}-`));
}

/** Everything that goes with a person's account, also what the person never sees. */
export function goesWithAccount(id: string, userId: string): boolean {
  const single = [`github-user-${userId}`, `coop-device-key-${userId}`];
  return personalSecretOf(id, userId) || single.includes(id);
}
