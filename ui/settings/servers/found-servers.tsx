/*
 * Wraps the results of a search in a settings section with a button that repeats it. The caller
 * renders the results as children; the search object is used only for the button and for the note
 * that nothing was found.
 */
import { RefreshCw } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "../../kit/button.tsx";
import { SettingsSection, type SettingsSectionProps } from "../settings-section.tsx";

interface FoundServersProps extends Pick<SettingsSectionProps, "id" | "title" | "description"> {
  /** The search, which can be repeated. */
  search: {
    /**
     * Undefined until there is an answer, and then no note appears; only an empty array brings it
     * up.
     */
    readonly data: readonly unknown[] | undefined;
    readonly isFetching: boolean;
    readonly refetch: () => unknown;
  };
  children: ReactNode;
}

/** Servers and keys that only need to be taken up. */
export function FoundServers({ search, children, ...section }: FoundServersProps) {
  return (
    <SettingsSection
      {...section}
      action={
        <Button
          size="sm"
          variant="ghost"
          leadingIcon={RefreshCw}
          loading={search.isFetching}
          onClick={() => search.refetch()}
        >
          Scan again
        </Button>
      }
    >
      {search.data?.length === 0 && <p className="text-muted">Nothing new found.</p>}
      {children}
    </SettingsSection>
  );
}
