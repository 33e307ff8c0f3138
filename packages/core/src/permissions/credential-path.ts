/** A name that begins, or ends, where the pattern does. */
const S = "(?:^|/)";
const E = "(?:/|$)";

/** In the order in which they are tried. A folder stands for everything inside it too. */
const SENSITIVE: readonly (readonly [pattern: string, kind: string])[] = [
  [`${S}\\.(?:ssh|aws|gnupg|kube|azure|password-store)${E}`, "credentials or keys"],
  [`${S}\\.config/(?:gcloud|gh|op|doctl|hub|git/credentials)${E}`, "credentials"],
  [`${S}\\.docker/config\\.json$`, "registry credentials"],
  [`${S}\\.(?:netrc|git-credentials|npmrc|pypirc|pgpass|my\\.cnf|vault-token)$`, "credentials"],
  [`${S}\\.env(?:\\.[\\w.-]+)?$`, "environment secrets"],
  [
    `${S}id_(?:rsa|dsa|ecdsa|ed25519)(?:\\.pub)?$|\\.(?:pem|key|p12|pfx|keystore|kdbx|jks)$`,
    "a private key or key store",
  ],
  [
    `${S}Library/(?:Keychains|Cookies|Application Support/(?:Google/Chrome|BraveSoftware|Firefox|Microsoft Edge|Arc|1Password))${E}`,
    "keychains or browser data",
  ],
  [
    `${S}\\.(?:config|mozilla|cache)/(?:google-chrome|chromium|BraveSoftware|mozilla|1Password)${E}`,
    "browser or password-manager data",
  ],
  [
    `${S}AppData/(?:Local|Roaming)/(?:Google/Chrome|BraveSoftware|Mozilla|Microsoft/(?:Edge|Credentials|Vault|Protect)|1Password|Opera Software)${E}`,
    "browser data, keychains or password-manager data",
  ],
  ["^/etc/(?:g?shadow|sudoers|sudoers\\.d/.+|ssh/ssh_host_[^/]*_key)$", "system credentials"],
  ["^/proc/[^/]+/environ$", "a process environment"],
  [`${S}\\.claude(?:\\.json|/\\.credentials\\.json)$`, "the agent's credentials"],
  [
    `${S}\\.velmora/(?:(?:data|ssh|cli)${E}|settings(?:\\.local)?\\.json$)`,
    "the app's private data",
  ],
];

// Many disks don't tell letter cases apart, and the path doesn't say on which one it lies.
const PATTERNS = SENSITIVE.map(([pattern, kind]) => ({ pattern: new RegExp(pattern, "i"), kind }));

/** The kind of sensitive data that a path holds, or undefined. */
export function credentialPath(path: string): string | undefined {
  const slashed = path.replaceAll("\\", "/");
  return PATTERNS.find(({ pattern }) => pattern.test(slashed))?.kind;
}
