/*
 * Checks how providerGroups splits providers between its two lists. One call covers five
 * providers, each standing for a different reason to be in a list, and the expected ids also fix
 * the order: providers with models come first, as their models do, then those without.
 */
import type { ModelInfo, ProviderStatus, ProviderType } from "@velmora/protocol/models";
import { ProviderConfig } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { providerGroups } from "./provider-groups.ts";

const provider = (id: string, type: ProviderType = "ollama") =>
  ProviderConfig.parse({ id, type, name: id, baseUrl: "http://localhost:1" });
const model = (providerId: string, more: Partial<ModelInfo> = {}) =>
  ({ providerId, ref: `${providerId}/a`, ...more }) as ModelInfo;
/**
 * The time must be above zero, because providerGroups disregards a failure whose checkedAt is 0.
 */
const failed = (providerId: string) => ({ providerId, ok: false, checkedAt: 1 }) as ProviderStatus;

test("a provider is away when none of its found models answers, or nothing was found", () => {
  const { available, unavailable } = providerGroups(
    [
      model("away", { available: false }),
      model("partly", { available: false }),
      model("partly"),
      model("typed", { manual: true }),
    ],
    [
      provider("away"),
      provider("partly"),
      provider("typed"),
      provider("plan", "chatgpt"),
      provider("empty"),
    ],
    ["partly", "typed", "plan"].map(failed),
  );
  // "partly" stays despite its failed check, since one found model isn't marked unavailable.
  // "plan" failed too, but its type needs a sign-in, and "empty" has no status at all.
  expect(available.map(({ id }) => id)).toEqual(["partly", "plan", "empty"]);
  // "typed" has only a model added by hand, which doesn't count as found, so its failed check
  // decides.
  expect(unavailable.map(({ id }) => id)).toEqual(["away", "typed"]);
});
