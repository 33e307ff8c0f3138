/*
 * Checks how ssh's questions are sorted into host key questions and passwords, and what is read
 * from their wording.
 */
import { expect, test } from "vitest";
import { classifyPrompt, isKeyPassphrase } from "./ssh-question.ts";

test("a host's key is told from its question, also from one of another wording", () => {
  // The full stop after "Ab+/9" must not end up in the fingerprint.
  const question = `The authenticity of host '[build]:2222 ([10.0.0.1]:2222)' can't be established.
RSA key fingerprint is SHA256:Ab+/9.
This key is not known by any other names.
Are you sure you want to continue connecting (yes/no/[fingerprint])? `;
  expect(classifyPrompt(question)).toEqual({
    kind: "hostkey",
    host: "[build]:2222 ([10.0.0.1]:2222)",
    keyType: "RSA",
    fingerprint: "SHA256:Ab+/9",
  });
  // Without "fingerprint is", the looser pattern finds the fingerprint and stops at the comma.
  expect(classifyPrompt("Key MD5:0a:1b, Continue connecting?")).toMatchObject({
    host: "this host",
    keyType: "host",
    fingerprint: "MD5:0a:1b",
  });
  expect(classifyPrompt("continue connecting?")).toMatchObject({ fingerprint: "unknown" });
});

// "One-time password" does contain "password", but a code that works once must not be saved. The
// Duo prompt names neither a password nor a passphrase.
test.for([
  ["ada@build's password: ", true],
  ["Enter passphrase for key '/key': ", true],
  ["Verification code: ", false],
  ["One-time password (OATH): ", false],
  ["Duo two-factor login", false],
] as const)("%s can be saved: %s", ([prompt, canSave]) => {
  expect(classifyPrompt(prompt)).toEqual({ kind: "password", prompt: prompt.trim(), canSave });
  expect(isKeyPassphrase(prompt)).toBe(prompt.startsWith("Enter"));
});
