/*
 * Lists media servers found by detection and lets an admin add one with a single click.
 * DetectedMediaServers passes the search to the shared list and gives each server a row. The row
 * turns its server into provider input, saves that through the backend and has the detection run
 * again.
 */
import type { DetectedImageServer } from "@velmora/protocol/images";
import { Server } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { useDetectedImageProviders } from "../../../client/media-queries.ts";
import { queryClient } from "../../../client/query-client.ts";
import { detectedImageProvidersKey } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { Button } from "../../../kit/button.tsx";
import { IconTile } from "../../../kit/icon-tile.tsx";
import { FoundServerRow } from "../../servers/found-server-row.tsx";
import { FoundServers } from "../../servers/found-servers.tsx";
import { withoutScheme } from "../../servers/without-scheme.ts";
import { settingMeta } from "../../setting-meta.ts";
import { draftFromDetectedServer, mediaProviderInput } from "./media-draft.ts";
import { useTakenProviderIds } from "./media-provider-dialog.tsx";

/** Media servers that only need to be taken up. */
export function DetectedMediaServers() {
  const search = useDetectedImageProviders();
  const { label, description } = settingMeta("imageProviders.detect");
  return (
    <FoundServers
      id="imageProviders.detect"
      title={label}
      description={description}
      search={search}
    >
      {search.data?.map((server) => (
        <DetectedMediaServerRow key={`${server.preset} ${server.baseUrl}`} server={server} />
      ))}
    </FoundServers>
  );
}

/**
 * Each row has its own isAdding, so adding one server doesn't show the others as busy.
 */
function DetectedMediaServerRow({ server }: { server: DetectedImageServer }) {
  const taken = useTakenProviderIds();
  const [isAdding, setIsAdding] = useState(false);
  const add = async () => {
    setIsAdding(true);
    try {
      // The draft is made from the server and the provider ids in use, then converted to the input
      // that the save call takes. Both happen inside the try, so an error in either also ends in a
      // toast.
      const draft = mediaProviderInput(draftFromDetectedServer(server, taken));
      const saved = await rpcClient.call("imageProviders.save", draft);
      // The list of found servers is marked stale rather than edited here, so what it shows next
      // comes from a new detection result.
      queryClient.invalidateQueries({ queryKey: detectedImageProvidersKey });
      toast.success(`Added ${saved.name}`);
    } catch (error) {
      toastError(error);
    }
    // Reached after success and failure alike, since the catch doesn't throw again. After a
    // failure the button can be used once more.
    setIsAdding(false);
  };
  return (
    <FoundServerRow
      tile={<IconTile icon={Server} />}
      name={server.label}
      detail={`Running at ${withoutScheme(server.baseUrl)}`}
    >
      <Button size="sm" aria-label={`Add ${server.label}`} loading={isAdding} onClick={add}>
        Add
      </Button>
    </FoundServerRow>
  );
}
