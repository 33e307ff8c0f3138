/*
 * Signs one name and digest with a trial key, then changes one input at a time to show that
 * `isSigned` refuses it.
 */
import { expect, test } from "vitest";
import { trialPublisher } from "./trial-publisher.ts";
import { isSigned } from "./update-signature.ts";

test("only what the publisher signed under this name and digest counts as signed", () => {
  const { publicKey, sign } = trialPublisher();
  const signature = sign("Velmora%20Setup.exe", "digest");
  const check = (key: string, name: string, digest: string, text = signature) =>
    isSigned(key, name, digest, text);
  expect(check(publicKey, "Velmora%20Setup.exe", "digest")).toBe(true);
  // Space around the signature is trimmed before it is decoded.
  expect(check(publicKey, "Velmora%20Setup.exe", "digest", `\n${signature}\n`)).toBe(true);

  expect(check(publicKey, "Velmora Setup.exe", "digest")).toBe(false);
  expect(check(publicKey, "Velmora%20Setup.exe", "Digest")).toBe(false);
  expect(check(publicKey, "Velmora%20Setup.exe", "digest", "no signature")).toBe(false);
  expect(check(trialPublisher().publicKey, "Velmora%20Setup.exe", "digest")).toBe(false);
  // An Ed25519 key has 32 bytes, so these are empty, one short and one too long.
  for (const bytes of [0, 31, 33]) {
    expect(check(Buffer.alloc(bytes).toString("base64"), "Velmora%20Setup.exe", "digest")).toBe(
      false,
    );
  }
});
