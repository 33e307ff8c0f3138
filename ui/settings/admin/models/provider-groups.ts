import type { ModelInfo, ProviderStatus, ProviderType } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";

/** The models of one provider, for those who look after them. */
export interface ProviderGroup {
  readonly id: string;
  readonly label: string;
  readonly models: readonly ModelInfo[];
  /** Its models' contexts are fitted into a memory budget. */
  readonly hasBudget: boolean;
  readonly status?: ProviderStatus;
}

/** These answer only to people who signed in, so a failed check says little about their models. */
const plans: readonly ProviderType[] = ["chatgpt", "copilot", "claude-code"];

/** By provider, those that can be reached apart from the others. */
export function providerGroups(
  models: readonly ModelInfo[],
  providers: readonly ProviderConfig[],
  statuses: readonly ProviderStatus[],
): { available: ProviderGroup[]; unavailable: ProviderGroup[] } {
  const members = Map.groupBy(models, ({ providerId }) => providerId);
  for (const { id, enabled } of providers) if (enabled && !members.has(id)) members.set(id, []);

  const available: ProviderGroup[] = [];
  const unavailable: ProviderGroup[] = [];
  for (const [id, listed] of members) {
    const provider = providers.find((each) => each.id === id);
    const status = statuses.find(({ providerId }) => providerId === id);
    const group = {
      id,
      label: provider?.name ?? id,
      models: listed,
      hasBudget: provider?.vramGiB !== undefined,
      status,
    };
    (isAway(listed, provider, status) ? unavailable : available).push(group);
  }
  return { available, unavailable };
}

function isAway(
  models: readonly ModelInfo[],
  provider: ProviderConfig | undefined,
  status: ProviderStatus | undefined,
): boolean {
  // Those added by hand are listed whatever the provider says.
  const found = models.filter(({ manual }) => !manual);
  if (found.length > 0) return found.every(({ available }) => available === false);
  const failed = status !== undefined && status.checkedAt > 0 && !status.ok;
  return failed && !(provider && plans.includes(provider.type));
}
