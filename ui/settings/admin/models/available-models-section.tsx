/*
 * Lists the shared models in one table per provider, with the providers that can't be reached in a
 * block of their own below. Models, settings and provider statuses come from three separate
 * queries and are joined by providerGroups, again whenever one of them changes. The section's
 * button calculates the contexts for all configured providers in one go.
 */
import { Boxes } from "lucide-react";
import { useMemo, useState } from "react";
import { useModels, useProvidersStatus } from "../../../client/model-queries.ts";
import { useOpenSettings } from "../../../client/settings-address.ts";
import { useSettings } from "../../../client/settings-queries.ts";
import { Button } from "../../../kit/button.tsx";
import { EmptyState } from "../../../kit/empty-state.tsx";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { calculateAllContexts } from "./calculate-context.ts";
import { type ProviderGroup, providerGroups } from "./provider-groups.ts";
import { ProviderModelTable } from "./provider-model-table.tsx";
import { UnavailableProviderCard } from "./unavailable-provider-card.tsx";

/** Every shared model by its provider. */
export function AvailableModelsSection() {
  const { settings } = useSettings();
  const { data: models } = useModels();
  const { data: statuses } = useProvidersStatus();
  const [isCalculating, setIsCalculating] = useState(false);
  const providers = settings?.providers;
  // Whatever hasn't loaded yet counts as empty, so grouping can run from the first render.
  // Personal models are taken out beforehand and so can't appear in either part.
  const { available, unavailable } = useMemo(
    () =>
      providerGroups(
        (models ?? []).filter(({ personal }) => !personal),
        providers ?? [],
        statuses ?? [],
      ),
    [models, providers, statuses],
  );
  // Passes every configured provider, not just those with a table. The button shows its loading
  // state until the whole run is over.
  const calculateAll = async () => {
    setIsCalculating(true);
    await calculateAllContexts(providers ?? []);
    setIsCalculating(false);
  };

  const { label, description } = settingMeta("models.list");
  // Everything below the heading waits for the models, because an empty list before they load
  // would briefly show the notice that no provider is connected. That notice needs both parts to
  // be empty: a lone unreachable provider is shown as unavailable instead.
  return (
    <SettingsSection
      id="models.list"
      title={label}
      description={description}
      action={
        <Button
          size="sm"
          disabled={available.length === 0}
          loading={isCalculating}
          onClick={calculateAll}
        >
          Calculate all
        </Button>
      }
    >
      {models && available.length + unavailable.length === 0 && <NoModelsNotice />}
      {models && available.map((group) => <ProviderModelTable key={group.id} group={group} />)}
      {models && unavailable.length > 0 && <UnavailableProviders groups={unavailable} />}
    </SettingsSection>
  );
}

function UnavailableProviders({ groups }: { groups: readonly ProviderGroup[] }) {
  // Fits the sentence to the number of groups: one gives "this provider" and "its", two or more
  // give "these providers" and "their". The caller renders this only with at least one group.
  const [these, their] =
    groups.length > 1 ? ["these providers", "their"] : ["this provider", "its"];
  return (
    <section aria-label="Unavailable providers" className="flex flex-col gap-3 pt-2">
      <div>
        <h4 className="font-name">Unavailable</h4>
        <p className="text-sm text-muted">
          {`Velmora can’t reach ${these} right now, so nobody is offered ${their} models. It keeps trying, and they are back by themselves within seconds of the provider answering again.`}
        </p>
      </div>
      {groups.map((group) => (
        <UnavailableProviderCard key={group.id} group={group} />
      ))}
    </section>
  );
}

function NoModelsNotice() {
  // Leads to the page where a provider can be connected, since nothing on this one would help.
  const openSettings = useOpenSettings();
  return (
    <EmptyState
      icon={Boxes}
      description="Models appear here once a provider is connected."
      action={
        <Button variant="primary" onClick={() => openSettings("providers")}>
          Go to Providers
        </Button>
      }
      className="rounded-lg border border-border"
    />
  );
}
