import { useQuery } from "@tanstack/react-query";
import type { AppInfo } from "@velmora/protocol/app";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";
import { useSettings } from "./settings-queries.ts";

/** What the backend says about itself and what it can do. */
export function useAppInfo() {
  return useQuery({
    queryKey: queryKeys.appInfo,
    queryFn: () => rpcClient.call("app.info", {}),
  });
}

/** Whether tasks live among the chats; undefined until that is known. */
export function useUnifiedChat(): boolean | undefined {
  const { data: info } = useAppInfo();
  const { settings } = useSettings();
  if (info?.unifiedChat) return true;
  return info && settings ? settings.capabilities.unifiedChat : undefined;
}

export const useIsUnifiedChat = () => useUnifiedChat() ?? false;

type Ability = {
  [Name in keyof AppInfo]-?: AppInfo[Name] extends boolean | undefined ? Name : never;
}[keyof AppInfo];

const useAbility = (name: Ability) => useAppInfo().data?.[name] ?? false;

export const useImageGenerationAvailable = () => useAbility("imageGeneration");
export const useVideoGenerationAvailable = () => useAbility("videoGeneration");
export const useAudioGenerationAvailable = () => useAbility("audioGeneration");

/** As far as it is known already, for code that no component runs. */
const hasAbility = (name: Ability) =>
  queryClient.getQueryData<AppInfo>(queryKeys.appInfo)?.[name] ?? false;

export const imageGenerationAvailable = () => hasAbility("imageGeneration");
export const videoGenerationAvailable = () => hasAbility("videoGeneration");
export const audioGenerationAvailable = () => hasAbility("audioGeneration");
export const planAutoAvailable = () => hasAbility("planAuto");
export const auditLogAvailable = () => hasAbility("auditLog");
export const usageLimitsAvailable = () => hasAbility("usageLimits");
/** This window is a guest of another computer's own backend. */
export const sharedComputerAvailable = () => hasAbility("sharedComputer");
