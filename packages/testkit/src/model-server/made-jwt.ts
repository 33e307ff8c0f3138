import { randomBytes } from "node:crypto";
import { SignJWT } from "jose";

const KEY = randomBytes(32);

/** A signed token whose claims can be read but whose signature nobody can check. */
export function madeJwt(claims: Record<string, unknown>, lifeSeconds = 3600): Promise<string> {
  return new SignJWT(claims)
    .setProtectedHeader({ alg: "HS256" })
    .setIssuedAt()
    .setExpirationTime(Math.floor(Date.now() / 1000) + lifeSeconds)
    .sign(KEY);
}
