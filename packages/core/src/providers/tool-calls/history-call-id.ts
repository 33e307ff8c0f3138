import { createHash } from "node:crypto";

/** A call's id as strict services want it: nine letters or digits, always the same for one id. */
export function historyCallId(id: string): string {
  if (/^[a-z\d]{9}$/i.test(id)) return id;
  const hash = createHash("sha256").update(id).digest("base64");
  return hash.replace(/[^a-z\d]/gi, "").slice(0, 9);
}
