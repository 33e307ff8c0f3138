import { useAccount } from "./account-queries.ts";
import { desktopBridge } from "./platform.ts";
import { useDesktopConnection } from "./use-desktop-connection.ts";

/**
 * Whose drafts these are, or null while that isn't known. A desktop app can change its server, and two
 * servers may give different people the same id.
 */
export function useDraftAccount(): string | null {
  const account = useAccount().data;
  const connection = useDesktopConnection().data;
  if (!account) return null;
  if (!desktopBridge) return account.id;
  if (!connection) return null;
  return `${connection.serverUrl ?? "local"} ${account.id}`;
}

/** The key under which a place's draft is stored, or null while it can't be. */
export function useStoredDraftKey(draftKey: string | null): string | null {
  const account = useDraftAccount();
  return draftKey && account ? `${account}|${draftKey}` : null;
}
