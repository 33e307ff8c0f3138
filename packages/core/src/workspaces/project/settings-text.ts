import { HooksConfig } from "@velmora/protocol/settings";
import { parseJson, rec, strings } from "../../loose-values.ts";
import type { PermissionRules } from "../../permissions/permission-decision.ts";

/** What settings files outside of Velmora's own add to a session. */
export interface RulesAndHooks {
  readonly rules: PermissionRules;
  /** One configuration for each file that has any. */
  readonly hooks: readonly HooksConfig[];
}

/** What the texts of settings files say, in their order. Whatever can't be read adds nothing. */
export function settingsFrom(...texts: readonly (string | null)[]): RulesAndHooks {
  const files = texts.map((text) => rec(parseJson(text ?? "")));
  const rules = (list: keyof PermissionRules) =>
    files.flatMap(({ permissions }) => strings(rec(permissions)[list]));
  return {
    rules: { allow: rules("allow"), ask: rules("ask"), deny: rules("deny") },
    hooks: files.flatMap((file) => {
      const { data: hooks = {} } = HooksConfig.safeParse(file.hooks);
      return Object.keys(hooks).length > 0 ? [hooks] : [];
    }),
  };
}
