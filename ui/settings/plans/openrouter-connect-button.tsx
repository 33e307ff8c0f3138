/*
 * Connects an OpenRouter account from the provider form and reports the provider that was saved. A
 * click sends the draft, opens the sign-in page and remembers the draft's id; from then on the
 * status query tells how it goes. That id separates this attempt from others, since the status
 * isn't bound to one button.
 */
import type { ProviderDraft } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { useEffect, useEffectEvent, useState } from "react";
import { openSignInPage } from "../../client/open-sign-in-page.ts";
import { useOpenRouterStatus } from "../../client/plan-queries.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { Button } from "../../kit/button.tsx";
import { Waiting } from "./device-code.tsx";
import { useOwnSignIn } from "./use-own-sign-in.ts";

interface OpenRouterConnectButtonProps {
  /** Undefined while more than the key is missing. */
  draft: ProviderDraft | undefined;
  onInvalid: () => void;
  onConnected: (provider: ProviderConfig) => void;
}

/** Has OpenRouter make a key in the person's account, and saves the provider with it. */
export function OpenRouterConnectButton(props: OpenRouterConnectButtonProps) {
  const { draft, onInvalid, onConnected } = props;
  const { data: status } = useOpenRouterStatus();
  /** Of the provider that is being connected from here. */
  const [id, setId] = useState<string>();
  // Without an id nothing was started from here, so a connection begun elsewhere doesn't make this
  // button show loading.
  const isConnecting = id !== undefined && (status?.connecting ?? false);
  // Counts as saved once connecting has ended and the ids agree: with id "a" and a status whose
  // provider is "b", it stays undefined.
  const saved = !isConnecting && id && status?.provider?.id === id ? status.provider : undefined;

  const { isStarting, error, begin } = useOwnSignIn({
    queryKey: queryKeys.openrouter,
    start: async () => {
      // The button calls onInvalid when there is no draft, so this mainly narrows the type for the
      // call below.
      if (!draft) throw new Error("Nothing to connect.");
      const answer = await rpcClient.call("openrouter.connect", draft);
      // Also forgets how an earlier one ended.
      queryClient.setQueryData(queryKeys.openrouter, { connecting: true });
      // Comes after the cache is marked as connecting. The other way round, a render could see the
      // id with connecting still false and take the attempt for ended.
      setId(draft.id);
      return answer;
    },
    onStarted: ({ url }) => openSignInPage(url),
    cancel: () => rpcClient.call("openrouter.cancel", {}),
    isDone: !isConnecting,
  });

  // Lets the effect call the newest onConnected without depending on it, so a parent that passes a
  // new function on each render doesn't get the same provider reported again.
  const connected = useEffectEvent(onConnected);
  useEffect(() => {
    if (saved) connected(saved);
  }, [saved]);

  // An error from the start comes first. The one in the status is shown after an attempt from here
  // has ended, not for one made elsewhere before.
  const problem = error ?? (id !== undefined && !isConnecting ? status?.error : undefined);
  return (
    <div className="flex flex-col items-start gap-1.5">
      <div className="flex flex-wrap items-center gap-3">
        <Button loading={isStarting || isConnecting} onClick={draft ? begin : onInvalid}>
          Connect with OpenRouter
        </Button>
        <div aria-live="polite" className="empty:hidden">
          {isConnecting && <Waiting>Finish connecting in your browser…</Waiting>}
        </div>
      </div>
      {problem && (
        <p role="alert" className="text-sm text-danger-text">
          {problem}
        </p>
      )}
    </div>
  );
}
