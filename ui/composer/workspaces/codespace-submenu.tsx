/*
 * Fills a menu with the person's codespaces, or with a single item in their place: an offer to
 * connect GitHub, an error or a note that there are none. Two queries work together, as the list
 * is requested only once the GitHub status says that the account is connected.
 */
import { useQuery } from "@tanstack/react-query";
import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import { Cloud } from "lucide-react";
import { describeError } from "../../client/describe-error.ts";
import { useGitHubStatus } from "../../client/github-queries.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { Badge } from "../../kit/badge.tsx";
import { codespaceState } from "../../kit/codespace-states.ts";
import { MenuItem, MenuRadioGroup, MenuRadioItem } from "../../kit/menu.tsx";

export interface CodespaceSubmenuProps {
  /** The name of the chosen one. */
  current: string | null;
  onPick: (codespace: CodespaceSummary) => void;
  onConnect: () => void;
}

/** The person's codespaces, as items of a menu. */
export function CodespaceSubmenu({ current, onPick, onConnect }: CodespaceSubmenuProps) {
  const { data: status } = useGitHubStatus();
  const { data: codespaces, error } = useQuery({
    queryKey: queryKeys.codespaces,
    // With a stale time of zero, a cached list shows at once but is fetched again when the menu
    // mounts.
    queryFn: () => rpcClient.call("codespaces.list", {}),
    staleTime: 0,
    enabled: status?.connected === true,
  });
  // Compared with false on purpose: while the status is still loading it's undefined, and the
  // offer to connect doesn't flash up.
  if (status?.connected === false) {
    return (
      <MenuItem
        icon={Cloud}
        description="Your codespaces are on your GitHub account"
        onClick={onConnect}
      >
        Connect GitHub…
      </MenuItem>
    );
  }
  // Comes before the list, so after a failed refetch the error shows even if an earlier list is
  // still cached.
  if (error) {
    return (
      <MenuItem disabled description={describeError(error).message}>
        No codespaces
      </MenuItem>
    );
  }
  // While loading, the list is undefined rather than empty, so this isn't claimed too early; the
  // group below is then drawn without items.
  if (codespaces?.length === 0) return <MenuItem disabled>No codespaces yet</MenuItem>;
  // The group only marks the current name, and null marks none. Picks go through each item's own
  // click handler, because `onPick` needs the whole codespace and not just its name.
  return (
    <MenuRadioGroup value={current}>
      {codespaces?.map((codespace) => {
        const { label, tone } = codespaceState(codespace.state);
        return (
          <MenuRadioItem
            key={codespace.name}
            value={codespace.name}
            icon={Cloud}
            description={codespace.repo}
            onClick={() => onPick(codespace)}
          >
            <span className="mr-2">{codespace.displayName}</span>
            <Badge tone={tone}>{label}</Badge>
          </MenuRadioItem>
        );
      })}
    </MenuRadioGroup>
  );
}
