/*
 * Shows usage over a chosen period, for the person alone or, if an admin asks for it, for
 * everyone. Scope and period are held here and feed a single usage query, whose rows go to the
 * summary, the section by day and the tables, so these describe the same selection. Prices appear
 * for admins only, and the limits of other people only while an admin looks at everyone.
 */
import { useState } from "react";
import { useAccount } from "../client/account-queries.ts";
import { describeError } from "../client/describe-error.ts";
import { useUsage } from "../client/usage-queries.ts";
import { hasMedia } from "../client/usage-totals.ts";
import { SegmentedControl } from "../kit/segmented-control.tsx";
import { Select } from "../kit/select.tsx";
import { LimitsPeopleSection } from "./limits/limits-people-section.tsx";
import { MyLimitsSection } from "./limits/my-limits-section.tsx";
import { SettingsSection } from "./settings-section.tsx";
import { PricesSection } from "./usage/prices-section.tsx";
import { TokensByDaySection } from "./usage/tokens-by-day-section.tsx";
import { UsageSummary } from "./usage/usage-summary.tsx";
import { UsageTables } from "./usage/usage-tables.tsx";

/**
 * The const assertion keeps the literal values from which Scope and Period are derived, so a new
 * entry here extends the type by itself.
 */
const scopes = [
  { value: "me", label: "Only me" },
  { value: "everyone", label: "Everyone" },
] as const;
const periods = [
  { value: "7", label: "Last 7 days" },
  { value: "30", label: "Last 30 days" },
  { value: "90", label: "Last 90 days" },
] as const;

type Scope = (typeof scopes)[number]["value"];
type Period = (typeof periods)[number]["value"];

export function UsageSettings() {
  // False while there is no account yet, so the admin parts join the page once the role is known.
  const isAdmin = useAccount().account?.role === "admin";
  const [scope, setScope] = useState<Scope>("me");
  const [period, setPeriod] = useState<Period>("30");
  // The select deals in strings, while the query and the sections take a number: "30" becomes 30.
  const days = Number(period);
  // Includes the role, so a scope left at "everyone" counts for nothing once the account isn't an
  // admin.
  const isOfEveryone = isAdmin && scope === "everyone";
  // Without rows the summary, the section by day and the tables are left out. The section by day
  // also needs at least one row for which hasMedia is false.
  const { data: rows, error } = useUsage(days, isOfEveryone);
  return (
    <>
      <SettingsSection
        id="usage.overview"
        title={isOfEveryone ? "Everyone’s usage" : "Your usage"}
        action={
          <div className="flex flex-wrap items-center gap-2">
            {isAdmin && (
              <SegmentedControl<Scope>
                aria-label="Whose usage"
                size="sm"
                items={scopes}
                value={scope}
                onValueChange={setScope}
              />
            )}
            <Select<Period>
              aria-label="Period"
              options={periods}
              value={period}
              onValueChange={setPeriod}
            />
          </div>
        }
      >
        {error ? (
          <p role="alert" className="text-danger-text">
            {describeError(error).message}
          </p>
        ) : (
          rows && <UsageSummary rows={rows} days={days} isAdmin={isAdmin} />
        )}
      </SettingsSection>
      <MyLimitsSection />
      {isOfEveryone && <LimitsPeopleSection id="usage.people" />}
      {rows?.some((row) => !hasMedia(row)) && <TokensByDaySection rows={rows} days={days} />}
      {rows && <UsageTables rows={rows} />}
      {isAdmin && <PricesSection />}
    </>
  );
}
