import { randomBytes } from "node:crypto";

/** The name of a new folder for one conversation, such as `scratch-2026-12-21-07fa3c`. */
export function scratchName(kind: "scratch" | "chat", date: Date): string {
  const day = [
    String(date.getFullYear()).padStart(4, "0"),
    String(date.getMonth() + 1).padStart(2, "0"),
    String(date.getDate()).padStart(2, "0"),
  ].join("-");
  return `${kind}-${day}-${randomBytes(3).toString("hex")}`;
}
