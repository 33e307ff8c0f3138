/** What ssh asks, as it can be put to a person. */
export type SshQuestion = HostKeyQuestion | PasswordQuestion;

export interface HostKeyQuestion {
  readonly kind: "hostkey";
  readonly host: string;
  readonly keyType: string;
  readonly fingerprint: string;
}

export interface PasswordQuestion {
  readonly kind: "password";
  readonly prompt: string;
  /** False for codes, which count only once. */
  readonly canSave: boolean;
}

/** Stands for the fingerprint in a question that names none. */
export const NO_FINGERPRINT = "unknown";

export function classifyPrompt(text: string): SshQuestion {
  if (!/continue connecting/i.test(text)) {
    const canSave = /password|passphrase/i.test(text) && !/verification|one-time|code/i.test(text);
    return { kind: "password", prompt: text.trim(), canSave };
  }
  const found = (pattern: RegExp) => pattern.exec(text)?.[1];
  return {
    kind: "hostkey",
    host: found(/authenticity of host '([^']*)'/i) ?? "this host",
    keyType: found(/(\S+) key fingerprint is/i) ?? "host",
    fingerprint:
      found(/fingerprint is ((?:SHA256|MD5):\S+?)\.?\s/i) ??
      found(/((?:SHA256|MD5):[\w+/=:]+)/) ??
      NO_FINGERPRINT,
  };
}

export const isKeyPassphrase = (text: string): boolean => /^Enter passphrase for key/i.test(text);
