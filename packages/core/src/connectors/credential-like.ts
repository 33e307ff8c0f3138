/** Names of variables, headers and parameters that hold credentials. */
const CREDENTIAL_NAME = /token|key|secret|passw|credential|auth|pat$/i;

/** How the credentials of well-known services begin. */
const CREDENTIAL_VALUE = new RegExp(
  `^(?:${[
    "sk-",
    "ghp_",
    "gho_",
    "github_pat_",
    "xox[abprs]-",
    "lin_api_",
    "ntn_",
    "secret_",
    "AKIA",
    "eyJ",
  ].join("|")})`,
);

const SCHEME = /^(?:Bearer|Basic|Token)\s+/i;

/** Whether somebody seems to have written a credential here, in plain. */
export function looksLikeCredential(name: string, value: string): boolean {
  if (value.length < 8 || value.includes("${")) return false;
  return CREDENTIAL_NAME.test(name) || CREDENTIAL_VALUE.test(value.replace(SCHEME, ""));
}
