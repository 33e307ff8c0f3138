/*
 * Checks the wording of coopBadge for hosts, guests and mirrored sessions. Each row gives the
 * co-op state, then the hint, then the label, and varies one of two base states.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { expect, test } from "vitest";
import { coopBadge } from "./coop-badge.ts";

type Coop = NonNullable<SessionSummary["coop"]>;
/**
 * The host counts as a participant: 1 means that nobody has joined, and 4 reads as 3 others.
 */
const host: Coop = { role: "host", hostName: "Ada", participants: 1 };
const guest: Coop = { role: "editor", hostName: "Grace", participants: 2 };
const knocking = [{ id: "k", name: "Alan" }];

test.each<[Coop, string, string]>([
  [host, "co-op, nobody joined yet", "Co-op, nobody joined yet"],
  [{ ...host, participants: 2 }, "co-op with 1 other", "Co-op with 1 other"],
  [{ ...host, participants: 4 }, "co-op with 3 others", "Co-op with 3 others"],
  [{ ...host, knocking }, "co-op, Alan wants to join", "Co-op, Alan wants to join"],
  [guest, "with Grace", "Co-op with Grace"],
  [{ ...guest, mirror: true }, "on Grace’s computer", "Co-op on Grace’s computer"],
  [
    { ...guest, mirror: true, hostedOn: "server", ended: true },
    "on Grace’s server, co-op ended",
    "Co-op ended, on Grace’s server",
  ],
])("%j reads “%s”", (coop, hint, label) => {
  // `toMatchObject` compares only these two fields, so the badge's `host` isn't checked.
  expect(coopBadge({ id: "s", coop })).toMatchObject({ hint, label });
});
