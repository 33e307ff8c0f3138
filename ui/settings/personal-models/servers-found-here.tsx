import { useQuery } from "@tanstack/react-query";
import { RefreshCw } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { queryClient } from "../../client/query-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { Button } from "../../kit/button.tsx";
import type { IconSource } from "../../kit/icon.tsx";
import { IconTile, SETTING_LIST_ROW_CLASS } from "../../kit/icon-tile.tsx";
import { withoutScheme } from "../servers/without-scheme.ts";
import { SettingsSection, type SettingsSectionProps } from "../settings-section.tsx";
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
  const {
    data: found,
    isFetching,
    refetch,
  } = useQuery({
    queryKey: [...family.queryKey, "detect"],
    queryFn: family.detect,
    staleTime: 0,
  });
  const [adding, setAdding] = useState<FoundServer>();

  const add = async (server: FoundServer) => {
    setAdding(server);
    try {
      const saved = await family.add({ ...server, name: server.label });
      toast.success(`Added ${saved.name}`);
      await queryClient.invalidateQueries({ queryKey: family.queryKey });
    } catch (error) {
      toastError(error);
    }
    setAdding(undefined);
  };

  return (
    <SettingsSection
      {...section}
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
        <div key={`${server.kind} ${server.baseUrl}`} className={SETTING_LIST_ROW_CLASS}>
          <IconTile icon={icon} />
          <div className="min-w-0 flex-1">
            <p className="font-name">{server.label}</p>
            <p className="truncate text-sm text-muted">
              Running at {withoutScheme(server.baseUrl)}
            </p>
          </div>
          <Button
            size="sm"
            aria-label={`Add ${server.label}`}
            loading={adding === server}
            disabled={adding !== undefined && adding !== server}
            onClick={() => add(server)}
          >
            Add
          </Button>
        </div>
      ))}
    </SettingsSection>
  );
}
