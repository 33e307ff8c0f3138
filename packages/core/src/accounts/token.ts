import { createHash, randomBytes } from "node:crypto";

/** A random text that nobody can guess: whoever holds it is let in. */
export const newToken = (): string => randomBytes(32).toString("base64url");

/** The only form in which a token is kept. */
export const hashToken = (token: string): string =>
  createHash("sha256").update(token).digest("base64url");
