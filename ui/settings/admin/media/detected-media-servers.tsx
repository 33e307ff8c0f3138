import type { DetectedImageServer } from "@velmora/protocol/images";
import { RefreshCw, Server } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { useDetectedImageProviders } from "../../../client/media-queries.ts";
import { queryClient } from "../../../client/query-client.ts";
import { detectedImageProvidersKey } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { Button } from "../../../kit/button.tsx";
import { IconTile, SETTING_LIST_ROW_CLASS } from "../../../kit/icon-tile.tsx";
import { withoutScheme } from "../../servers/without-scheme.ts";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { draftFromDetectedServer, mediaProviderInput } from "./media-draft.ts";
import { useTakenProviderIds } from "./media-provider-dialog.tsx";

/** Media servers that only need to be taken up. */
export function DetectedMediaServers() {
  const { data: found, isFetching, refetch } = useDetectedImageProviders();
  const { label, description } = settingMeta("imageProviders.detect");
  return (
    <SettingsSection
      id="imageProviders.detect"
      title={label}
      description={description}
      action={
        <Button
          size="sm"
          variant="ghost"
          leadingIcon={RefreshCw}
          loading={isFetching}
          onClick={() => refetch()}
        >
          Scan again
        </Button>
      }
    >
      {found?.length === 0 && <p className="text-muted">Nothing new found.</p>}
      {found?.map((server) => (
        <DetectedMediaServerRow key={`${server.preset} ${server.baseUrl}`} server={server} />
      ))}
    </SettingsSection>
  );
}

function DetectedMediaServerRow({ server }: { server: DetectedImageServer }) {
  const taken = useTakenProviderIds();
  const [isAdding, setIsAdding] = useState(false);
  const add = async () => {
    setIsAdding(true);
    try {
      const draft = mediaProviderInput(draftFromDetectedServer(server, taken));
      const saved = await rpcClient.call("imageProviders.save", draft);
      queryClient.invalidateQueries({ queryKey: detectedImageProvidersKey });
      toast.success(`Added ${saved.name}`);
    } catch (error) {
      toastError(error);
    }
    setIsAdding(false);
  };
  return (
    <div className={SETTING_LIST_ROW_CLASS}>
      <IconTile icon={Server} />
      <div className="min-w-0 flex-1">
        <p className="font-name">{server.label}</p>
        <p className="truncate text-sm text-muted">Running at {withoutScheme(server.baseUrl)}</p>
      </div>
      <Button size="sm" aria-label={`Add ${server.label}`} loading={isAdding} onClick={add}>
        Add
      </Button>
    </div>
  );
}
