/** Under which the window keeps the identity providers. */
export const OIDC_PROVIDERS_KEY = ["server", "oidc"];
