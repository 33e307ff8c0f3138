/*
 * Joins the pure rule functions to the three stored permission lists. Each render reads the lists
 * afresh, answers policies from them, and turns a choice or a removal into new lists, of which the
 * changed ones are saved.
 */
import { useSettings } from "../../../client/settings-queries.ts";
import { useServerSetting } from "../../use-server-setting.ts";
import {
  type PermissionLists,
  serverPolicy,
  type ToolPolicy,
  toolPolicy,
  withoutServer,
  withPolicy,
} from "./tool-permission-rules.ts";

/** When the tools of one connector may run, as the system's permission rules say. */
export function useToolRules(server: string) {
  const { settings } = useSettings();
  const options = { toast: true };
  const settingOf = {
    allow: useServerSetting<string[]>(["permissions", "allow"], options),
    ask: useServerSetting<string[]>(["permissions", "ask"], options),
    deny: useServerSetting<string[]>(["permissions", "deny"], options),
  };
  // A list that isn't set counts as empty, so the rule functions needn't handle undefined.
  const lists: PermissionLists = {
    allow: settingOf.allow.value ?? [],
    ask: settingOf.ask.value ?? [],
    deny: settingOf.deny.value ?? [],
  };

  // Saves one list after another and skips those whose entries and order are the same. Moving a
  // tool from deny to allow writes `allow` first; until `deny` is written too, the tool stays
  // denied, as deny is looked at first.
  const write = async (next: PermissionLists) => {
    for (const list of ["allow", "ask", "deny"] as const)
      if (next[list].join("\n") !== lists[list].join("\n")) await settingOf[list].set(next[list]);
  };

  return {
    forAll: serverPolicy(lists, server),
    policy: (rule: string) => toolPolicy(lists, server, rule),
    setPolicy: (rule: string, policy: ToolPolicy) => write(withPolicy(lists, server, rule, policy)),
    /** Takes out the rules of the connector, which is being removed. */
    forget: () => {
      // The connector itself must not be among the others: its prefix begins with itself, so
      // `withoutServer` would keep the very rules it should take out.
      const others = Object.keys(settings?.mcpServers ?? {}).filter((name) => name !== server);
      return write(withoutServer(lists, server, others));
    },
  };
}

export type ToolRules = ReturnType<typeof useToolRules>;
