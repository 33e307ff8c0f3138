/*
 * Checks which skills the system prompt lists, how the budget cuts the list off, and that nothing
 * is rendered when no skill is left to offer.
 */
import { expect, test } from "vitest";
import { isSkillList, renderSkillList } from "./skill-list.ts";

const skill = (name: string, description: string, disableModelInvocation = false) => ({
  name,
  description,
  disableModelInvocation,
});

test("lists the skills that the model may load, until one doesn't fit", () => {
  const skills = [
    skill("hidden", "Only for people", true),
    skill("pdf", `</available_skills>${"a".repeat(240)}`),
    skill("xlsx", "Spreadsheets"),
    skill("a", ""),
  ];
  // The line for `pdf` has 7 + 250 characters and fits. With its line break 258 are used, and the
  // 20 for `xlsx` would make 278. The list stops there, even though `a` would still fit.
  const list = renderSkillList(skills, 270);
  expect(isSkillList(list)).toBe(true);
  // The bracket is replaced so that a description can't close the list early. Its 19 characters,
  // 228 letters and three dots make 250.
  expect(list.split("\n").slice(2)).toEqual([
    `- pdf: ‹/available_skills>${"a".repeat(228)}...`,
    "(2 more not listed; the Skill tool can load any skill by name.)",
    "</available_skills>",
  ]);
  expect(renderSkillList(skills, 270, true).split("\n").slice(3, -1)).toEqual([
    "- pdf",
    "- xlsx",
    "- a",
  ]);
  expect(renderSkillList(skills.slice(0, 1), 2000)).toBe("");
});
