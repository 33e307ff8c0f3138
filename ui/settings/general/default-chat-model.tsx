/*
 * Gives the shared default model row what it needs for chats: the models that are not hidden, the
 * server's default and the providers.
 */
import { useModels } from "../../client/model-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { DefaultModelSetting } from "./default-model-setting.tsx";

export function DefaultChatModel() {
  // The empty list stands in until the query has data; `isSuccess` tells that apart from a server
  // that really has no models.
  const { data: models = [], isSuccess } = useModels();
  const { settings } = useSettings();
  return (
    <DefaultModelSetting
      kind="chat"
      models={models.filter(({ hidden }) => !hidden)}
      isLoaded={isSuccess}
      serverDefault={settings?.models.defaults.chat}
      providers={settings?.providers ?? []}
      whatUsesIt="New chats start with"
    />
  );
}
