/*
 * Guards the list of audit kinds against unnoticed changes.
 */
import { expect, test } from "vitest";
import { AUDIT_CATEGORIES, AUDIT_CATEGORY_LABELS, AUDIT_KINDS, auditCategory } from "./audit.ts";

test("a kind's category is what stands before its first dot", () => {
  expect(["account.password_reset", "account", "a.b.c"].map(auditCategory)).toEqual([
    "account",
    "account",
    "a",
  ]);
});

test("the log knows 49 kinds, and every category has its label", () => {
  // A set drops duplicates, so a kind listed twice can't pass as two.
  expect(new Set(AUDIT_KINDS).size).toBe(49);
  // Order counts: labels follow their categories' first appearance.
  expect(AUDIT_CATEGORIES).toEqual(Object.keys(AUDIT_CATEGORY_LABELS));
});
