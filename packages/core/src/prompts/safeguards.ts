import { hash } from "node:crypto";
import { effectiveSafeguards, type SafeguardsOverride } from "@velmora/protocol/accounts";
import type { PromptTier } from "@velmora/protocol/models";
import type { SafeguardsSettings } from "@velmora/protocol/settings";
import { resolveGuards } from "./guards.ts";
import { render, type TemplateOverrides, template } from "./template.ts";

export interface SafeguardsBlock {
  readonly text: string;
  /** Never told to the model: it shows whether a prompt made earlier still says the same. */
  readonly hash: string;
}

/** The prompt's section about content that a person shouldn't get, or null when there is none. */
export function safeguardsBlock(
  system: SafeguardsSettings,
  person: SafeguardsOverride,
  tier: PromptTier,
  overrides: TemplateOverrides,
): SafeguardsBlock | null {
  const safeguards = effectiveSafeguards(system, person);
  if (!safeguards) return null;

  const conditions = new Map(Object.entries(system.categories));
  conditions.set("younger", safeguards.younger);
  const name = `safeguards.${tier}`;
  const guarded = resolveGuards(
    template(name, overrides),
    (condition) => conditions.get(condition) ?? "unknown",
    name,
  );
  const resources = system.crisisResources.trim();
  const text = render(guarded, { crisis: resources && `; you can mention: ${resources}` });
  return { text, hash: hash("sha256", text) };
}
