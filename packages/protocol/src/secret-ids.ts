/** The kinds of secrets that belong to one person; their ids begin with the kind and "-user-". */
export const PERSONAL_SECRET_KINDS = [
  "github",
  "ssh",
  "connector",
  "mcp-oauth",
  "provider",
] as const;

export const isPersonalSecret = (id: string): boolean =>
  PERSONAL_SECRET_KINDS.some((kind) => id.startsWith(`${kind}-user-`));

/** What the system stores for itself: sign-ins, and the keys of what is shared. */
const OWN_IDS =
  /^(oidc-|coop-|shared-provider-|(provider-shares|share-device-key|chatgpt-oauth|copilot-oauth)$)/;

/** Whether nobody may store a value of their own under this id. */
export const isReservedSecret = (id: string): boolean => isPersonalSecret(id) || OWN_IDS.test(id);
