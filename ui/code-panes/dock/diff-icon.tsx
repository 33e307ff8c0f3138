import { createLucideIcon } from "lucide-react";

/** A plus above a minus. */
export const DiffIcon = createLucideIcon("velmora-diff", [
  ["rect", { width: "18", height: "18", x: "3", y: "3", rx: "2", key: "frame" }],
  ["path", { d: "M12 7v6M9 10h6M9 16.5h6", key: "signs" }],
]);
