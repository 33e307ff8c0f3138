import { PERSONAL_SECRET_KINDS } from "@velmora/protocol/secret-ids";

export function personalSecretOf(id: string, userId: string): boolean {
  return PERSONAL_SECRET_KINDS.some((kind) => id.startsWith(`${kind}-user-${userId}-`));
}

/** Everything that goes with a person's account, also what the person never sees. */
export function goesWithAccount(id: string, userId: string): boolean {
  const single = [`github-user-${userId}`, `coop-device-key-${userId}`];
  return personalSecretOf(id, userId) || single.includes(id);
}
