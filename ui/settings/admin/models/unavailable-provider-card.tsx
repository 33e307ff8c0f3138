/*
 * Shows a provider that can't be reached, with its last error, a button to check it again and, on
 * request, its models. The check asks the server for fresh statuses, then has the cached models
 * and providers fetched again; the card itself keeps only whether it is open and whether a check
 * is running. What it says about the provider comes from the group it is given, not from the
 * answer to the check, which is only used for the notice.
 */
import { useState } from "react";
import { toast } from "sonner";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { Badge } from "../../../kit/badge.tsx";
import { Button } from "../../../kit/button.tsx";
import { DisclosureChevron } from "../../../kit/disclosure-chevron.tsx";
import type { ProviderGroup } from "./provider-groups.ts";
import { ProviderModelTable } from "./provider-model-table.tsx";

/** A provider that doesn't answer, with the models that nobody is offered meanwhile. */
export function UnavailableProviderCard({ group }: { group: ProviderGroup }) {
  const { id, label, models, status } = group;
  const [isOpen, setIsOpen] = useState(false);
  const [isChecking, setIsChecking] = useState(false);

  // Errors end in the catch, so the promise never rejects on a failed call and the button can take
  // this as its click handler without awaiting it.
  const check = async () => {
    setIsChecking(true);
    try {
      // The answer is a list, even though one id is sent, so the provider's own status is looked
      // up below.
      const statuses = await rpcClient.call("providers.refresh", { id });
      // Models and providers are both marked stale because a provider's place depends on its
      // models' availability as well as on its status. Neither refetch is awaited, so the notice
      // doesn't wait for them.
      for (const queryKey of [queryKeys.models, queryKeys.providers])
        queryClient.invalidateQueries({ queryKey });
      const now = statuses.find(({ providerId }) => providerId === id);
      // A status missing from the answer counts as not reached; the warning then has no
      // description.
      if (now?.ok) toast.success(`${label} is back`);
      else toast.warning(`${label} still can’t be reached`, { description: now?.error });
    } catch (error) {
      toastError(error);
    }
    // Reached after success and failure alike, so the button doesn't keep loading after an error.
    setIsChecking(false);
  };

  return (
    <div className="rounded-lg border border-border">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2 px-3.5 py-3">
        <div className="min-w-48 flex-1">
          <div className="flex min-w-0 items-center gap-2">
            <span className="truncate font-name">{label}</span>
            <Badge tone="warning">Unreachable</Badge>
          </div>
          <p className="text-sm wrap-anywhere text-muted">
            {status?.error || "It didn’t answer the last check."}
          </p>
        </div>
        {models.length > 0 && (
          <Button
            size="sm"
            variant="ghost"
            aria-expanded={isOpen}
            onClick={() => setIsOpen(!isOpen)}
          >
            <DisclosureChevron open={isOpen} />
            {isOpen ? "Hide models" : showText(models.length)}
          </Button>
        )}
        <Button size="sm" loading={isChecking} onClick={check}>
          Check now
        </Button>
      </div>
      {isOpen && (
        <div className="border-t border-subtle">
          <ProviderModelTable bare group={group} />
        </div>
      )}
    </div>
  );
}

const showText = (count: number) => (count === 1 ? "Show its model" : `Show its ${count} models`);
