/*
 * Asks for confirmation before a provider is removed, and words the warning by the provider's
 * type. Confirming calls providers.remove with the id, then marks the cached sign-in, secret and
 * detection data as stale so that views using it read it again.
 */
import type { ProviderConfig } from "@velmora/protocol/settings";
import { queryClient } from "../../../client/query-client.ts";
import { detectedProvidersKey, queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";

/**
 * Types without an entry get the fallback about a deleted API key, so a type that keeps no key of
 * its own needs its own text here.
 */
const consequences: Partial<Record<ProviderConfig["type"], string>> = {
  chatgpt: "You are signed out of ChatGPT and its models leave the model picker.",
  copilot: "You are signed out of GitHub Copilot and its models leave the model picker.",
  "claude-code":
    "Its models leave the model picker, and on this computer you are signed out of Claude.",
  shared:
    "Its models leave the model picker. The person who shared it still sees the share until they end it.",
};

interface RemoveProviderDialogProps {
  config: ProviderConfig;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function RemoveProviderDialog({ config, open, onOpenChange }: RemoveProviderDialogProps) {
  const { id, name, type } = config;
  const { run } = useActionError({ toast: true });
  const remove = () =>
    run(async () => {
      // Comes before the invalidations: queries refetched earlier could still read the state from
      // before the removal. If the call rejects, the caches stay untouched.
      await rpcClient.call("providers.remove", { id });
      for (const queryKey of [
        queryKeys.chatgpt,
        queryKeys.copilot,
        queryKeys.claudeCode,
        queryKeys.secrets,
        detectedProvidersKey,
      ])
        queryClient.invalidateQueries({ queryKey });
    });
  const consequence =
    consequences[type] ?? "Its models leave the model picker and its stored API key is deleted.";
  return (
    <ConfirmDialog
      open={open}
      onOpenChange={onOpenChange}
      title={`Remove ${name}?`}
      description={`${consequence} Chats that used it stay in your history.`}
      confirmLabel="Remove"
      onConfirm={remove}
    />
  );
}
