/*
 * Shows a read-only row naming the safeguards in force for the account. They are worked out from
 * the server settings and the account's own, then turned into one sentence.
 */
import { effectiveSafeguards, type UserSummary } from "@velmora/protocol/accounts";
import { useSettings } from "../../client/settings-queries.ts";
import { settingMeta } from "../setting-meta.ts";
import { SettingRow } from "../setting-row.tsx";

const categories = ["sexual", "hate", "harassment", "selfHarm"] as const;

/**
 * Lowers only the first letter, so a label such as "Two Words" becomes "two Words" within the
 * sentence.
 */
const inText = (label: string) => label.charAt(0).toLowerCase() + label.slice(1);

/** Tells people which limits an administrator has set for them. */
export function SafeguardsRow({ account }: { account: UserSummary }) {
  const { settings } = useSettings();
  const limits = settings && effectiveSafeguards(settings.safeguards, account.safeguards);
  // Shows nothing while the settings load or when no limits apply.
  if (!limits) return null;
  // Filtering the fixed list keeps its order, whatever order the limits come in.
  const covered = categories
    .filter((category) => limits.categories.includes(category))
    .map((category) => inText(settingMeta(`safeguards.categories.${category}`).label));
  if (limits.younger) covered.push("rules for younger people");
  return (
    <SettingRow
      id="account.safeguards"
      detail={<p className="text-sm text-muted">{`Covers ${covered.join(", ")}.`}</p>}
    >
      <span className="text-secondary">On, set by your administrator</span>
    </SettingRow>
  );
}
