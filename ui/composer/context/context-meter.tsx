/*
 * Shows a ring for the fill of the context window and opens a popover with the details. For an
 * open conversation, figures come from the session's live state or, while that has none, from a
 * query. Both meters share one popover component, which owns the open flag and hands its content
 * two callbacks, one to close it and one to go to the usage settings. Before a conversation
 * exists, the same popover shows zero against the model's limit.
 */
import { useQuery } from "@tanstack/react-query";
import { type ReactNode, useState } from "react";
import type { ProviderType } from "../../client/plan-usage.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { toastError } from "../../client/toast-error.ts";
import { useSessionSelector } from "../../conversation/session-stores.ts";
import { liveContextUsage } from "../../conversation/token-estimate.ts";
import { Popover } from "../../kit/popover.tsx";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { ContextBreakdown, ContextHeader } from "./context-breakdown.tsx";
import { PlanUsageOrCost } from "./plan-usage-or-cost.tsx";
import { UsageRing } from "./usage-ring.tsx";

interface ModelSource {
  provider: ProviderType | null;
  providerId: string | null | undefined;
}

export interface ContextMeterProps extends ModelSource {
  sessionId: string;
  busy: boolean;
  simple?: boolean;
  note?: string | undefined;
  canCompact?: boolean;
}

/** How full an open conversation's context window is. */
export function ContextMeter(props: ContextMeterProps) {
  const { sessionId, busy, provider, providerId, simple = false, canCompact = true } = props;
  const live = useSessionSelector(sessionId, liveContextUsage, 150);
  // `enabled` stops just the automatic fetch; `refetch` works regardless. That is how `usage`,
  // which the live figures do not provide here, arrives once the details are opened.
  const { data: fetched, refetch } = useQuery({
    queryKey: ["context-breakdown", sessionId],
    queryFn: () => rpcClient.call("chat.contextBreakdown", { sessionId }),
    // Whoever opens the details gets new figures in any case.
    enabled: !live,
  });
  // Live figures win even after a refetch, so the fetched context matters only while there are
  // none.
  const context = live ?? fetched?.context;
  // Draws nothing until one source has answered; it stands after the hooks, whose order must not
  // change.
  if (!context) return null;
  return (
    <MeterPopover
      fraction={context.used / context.limit}
      provider={provider}
      providerId={providerId}
      onOpen={() => void refetch()}
    >
      {(close, openUsage) => (
        <ContextBreakdown
          context={context}
          usage={fetched?.usage}
          provider={provider}
          providerId={providerId}
          simple={simple}
          busy={busy}
          note={props.note}
          canCompact={canCompact}
          onCompact={() => {
            // Closes without waiting for the call, so a failure is reported by a toast instead of
            // in the popover.
            close();
            rpcClient.call("chat.compact", { sessionId }).catch(toastError);
          }}
          onOpenUsage={openUsage}
        />
      )}
    </MeterPopover>
  );
}

/** The same before the conversation has begun. */
export function EmptyContextMeter({ limit, ...model }: ModelSource & { limit: number }) {
  // Passes no `onOpen`, as there is no session whose figures could be fetched.
  return (
    <MeterPopover fraction={0} {...model}>
      {(_close, openUsage) => (
        <>
          <ContextHeader context={{ used: 0, limit }} />
          <ProgressBar aria-label="Context window" value={0} className="mt-2" />
          <PlanUsageOrCost {...model} sessionCost={null} onOpenUsage={openUsage} />
        </>
      )}
    </MeterPopover>
  );
}

interface MeterPopoverProps extends ModelSource {
  /**
   * Used tokens over the limit, so 50,000 of 200,000 is 0.25.
   */
  fraction: number;
  /**
   * Called when the popover opens, not when it closes.
   */
  onOpen?: () => void;
  /**
   * Runs on each render of the popover component, open or not, so it should do no more than build
   * elements.
   */
  children: (close: () => void, openUsage: () => void) => ReactNode;
}

function MeterPopover({ fraction, provider, providerId, onOpen, children }: MeterPopoverProps) {
  const [isOpen, setIsOpen] = useState(false);
  const openSettings = useOpenSettings();
  const close = () => setIsOpen(false);
  // Closes the popover first, so it does not stay open over the settings.
  const openUsage = () => {
    close();
    openSettings("usage");
  };
  return (
    <Popover
      trigger={
        <UsageRing
          // Each provider has a choice of its own for what the circle shows.
          key={`${provider}.${providerId}`}
          fraction={fraction}
          provider={provider}
          providerId={providerId}
          closeDetails={close}
        />
      }
      open={isOpen}
      onOpenChange={(open) => {
        setIsOpen(open);
        if (open) onOpen?.();
      }}
      side="top"
      align="end"
      sideOffset={8}
      aria-label="Context window"
      className="w-[328px] max-w-[calc(100vw-32px)]"
    >
      {children(close, openUsage)}
    </Popover>
  );
}
