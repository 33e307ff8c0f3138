/*
 * Gives skill scopes their labels and skills their listing order.
 */
import type { SkillSummary } from "@velmora/protocol/extensions";

/** In the order in which they are listed. */
export const SKILL_SCOPE_LABELS = { project: "Project", global: "Global", plugin: "Plugin" };

const scopes = Object.keys(SKILL_SCOPE_LABELS);

type Sorted = Pick<SkillSummary, "scope" | "name">;

/**
 * Equal scopes subtract to 0, which is falsy, so the name decides only within a scope.
 */
export const compareSkills = (one: Sorted, other: Sorted) =>
  scopes.indexOf(one.scope) - scopes.indexOf(other.scope) || one.name.localeCompare(other.name);
