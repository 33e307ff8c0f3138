import { DEFAULT_BASE_URLS, PROVIDER_LABELS } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { useEffect, useEffectEvent, useRef } from "react";
import { toast } from "sonner";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";

const ids = { chatgpt: "chatgpt", copilot: "copilot", "claude-code": "claude-plan" };

export type PlanType = keyof typeof ids;

/** Adds a plan's provider as soon as somebody is signed in to it, and again on demand if that fails. */
export function useAddPlan(
  type: PlanType,
  status: { readonly signedIn: boolean } | undefined,
  onAdded: (provider: ProviderConfig) => void,
) {
  const { error, run } = useActionError();
  const isAdding = useRef(false);
  const add = async () => {
    if (isAdding.current) return;
    isAdding.current = true;
    const worked = await run(async () => {
      const saved = await rpcClient.call("providers.save", {
        id: ids[type],
        type,
        name: PROVIDER_LABELS[type],
        baseUrl: DEFAULT_BASE_URLS[type],
        headers: {},
        enabled: true,
      });
      toast.success(`Added ${saved.name}`);
      onAdded(saved);
    });
    if (!worked) isAdding.current = false;
  };
  const statusCame = useEffectEvent(() => {
    if (status?.signedIn) void add();
  });
  // Each news of the sign-in is another chance for one that couldn't be added.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the status itself is what it waits for
  useEffect(() => statusCame(), [status]);
  return { error, add };
}
