/*
 * Runs `loadSkill` on a trial session with a catalog of two skills, and pins both the text it
 * returns and the sentences it fails with.
 */
import { expect, test } from "vitest";
import { madeCatalog } from "../chat/made-catalog.ts";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";
import { loadSkill } from "./load-skill.ts";

test("the model loads skills by their exact names, also those that people can't start", async () => {
  const { repo, sessionId } = await trialChat(() => says("Done"));
  const extensions = async () =>
    madeCatalog({
      skills: [
        { name: "pdf", userInvocable: false },
        { name: "gone", instructions: async () => null },
      ],
    });
  const load = (name: string) => loadSkill({ repo, extensions }, sessionId, name, "a b");
  expect(await load("pdf")).toBe("skill pdf(a b)");
  await expect(load("gone")).rejects.toThrow('The skill "gone" can\'t be read anymore.');
  // Names match by case, so "PDF" misses "pdf". The list in the error follows the catalog's order
  // and includes the skill that people can't start.
  await expect(load("PDF")).rejects.toThrow('There is no skill named "PDF". Available: pdf, gone.');
});
