import { randomBytes } from "node:crypto";
import { INVITE_CODE_ALPHABET } from "@velmora/protocol/ws-auth";

/** A random code that people can read out and type, of 5 bits for each symbol. */
export function newCode(length: number): string {
  const symbol = (byte: number) => INVITE_CODE_ALPHABET[byte % INVITE_CODE_ALPHABET.length];
  return Array.from(randomBytes(length), symbol).join("");
}
