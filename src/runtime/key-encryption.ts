import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { StringEncryption } from "./string-encryption.ts";

const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Protects texts with a key, which it asks for when it is first needed. */
export function keyEncryption(readKey: () => Promise<Buffer>): StringEncryption {
  let reading: Promise<Buffer> | undefined;
  const key = () => {
    // A keyring that was locked may be open by the next time.
    reading ??= readKey().catch((error: unknown) => {
      reading = undefined;
      throw error;
    });
    return reading;
  };
  return {
    async encrypt(text) {
      const iv = randomBytes(IV_BYTES);
      const cipher = createCipheriv("aes-256-gcm", await key(), iv);
      const encrypted = [cipher.update(text, "utf8"), cipher.final()];
      return Buffer.concat([iv, cipher.getAuthTag(), ...encrypted]).toString("base64");
    },
    async decrypt(encrypted) {
      const bytes = Buffer.from(encrypted, "base64");
      const iv = bytes.subarray(0, IV_BYTES);
      const tag = bytes.subarray(IV_BYTES, IV_BYTES + TAG_BYTES);
      const options = { authTagLength: TAG_BYTES };
      const decipher = createDecipheriv("aes-256-gcm", await key(), iv, options);
      decipher.setAuthTag(tag);
      const text = [decipher.update(bytes.subarray(IV_BYTES + TAG_BYTES)), decipher.final()];
      return Buffer.concat(text).toString("utf8");
    },
  };
}
