/*
 * Looks for servers running on this computer and lets the person add one with a single click. The
 * search and the adding both come from the family, so this works for text and media servers alike.
 * After a successful add the family's query is invalidated, which refreshes the saved servers and
 * this search together.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { toast } from "sonner";
import { queryClient } from "../../client/query-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { Button } from "../../kit/button.tsx";
import type { IconSource } from "../../kit/icon.tsx";
import { IconTile } from "../../kit/icon-tile.tsx";
import { FoundServerRow } from "../servers/found-server-row.tsx";
import { FoundServers } from "../servers/found-servers.tsx";
import { withoutScheme } from "../servers/without-scheme.ts";
import type { SettingsSectionProps } from "../settings-section.tsx";
import type { PersonalServer } from "./personal-server-row.tsx";
import type { FoundServer, ServerFamily } from "./personal-servers.ts";

interface ServersFoundHereProps<Server extends PersonalServer>
  extends Pick<SettingsSectionProps, "id" | "title" | "description"> {
  family: ServerFamily<Server>;
  icon: IconSource;
}

/** Servers that answer on this computer and only need to be taken up. */
export function ServersFoundHere<Server extends PersonalServer>({
  family,
  icon,
  ...section
}: ServersFoundHereProps<Server>) {
  // Results count as stale at once, so mounting the list again searches anew instead of trusting a
  // cached answer about what is running.
  const search = useQuery({
    queryKey: [...family.queryKey, "detect"],
    queryFn: family.detect,
    staleTime: 0,
  });
  // Holds the very object from the search results, compared by identity. While it is set, its
  // button shows loading and the others are disabled, so adds from this list run one at a time.
  const [adding, setAdding] = useState<FoundServer>();

  const add = async (server: FoundServer) => {
    setAdding(server);
    try {
      // A found server has no name of its own, so its label becomes the name it is saved under.
      const saved = await family.add({ ...server, name: server.label });
      toast.success(`Added ${saved.name}`);
      await queryClient.invalidateQueries({ queryKey: family.queryKey });
    } catch (error) {
      // When the test or the save failed, addLent has already tried to take the address back, so
      // telling the person is all that is left to do here.
      toastError(error);
    }
    setAdding(undefined);
  };

  return (
    <FoundServers {...section} search={search}>
      {search.data?.map((server) => (
        <FoundServerRow
          key={`${server.kind} ${server.baseUrl}`}
          tile={<IconTile icon={icon} />}
          name={server.label}
          detail={`Running at ${withoutScheme(server.baseUrl)}`}
        >
          <Button
            size="sm"
            aria-label={`Add ${server.label}`}
            loading={adding === server}
            disabled={adding !== undefined && adding !== server}
            onClick={() => add(server)}
          >
            Add
          </Button>
        </FoundServerRow>
      ))}
    </FoundServers>
  );
}
