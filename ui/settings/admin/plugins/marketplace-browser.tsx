/*
 * Fetches the plugins a repository offers and hands them to MarketplaceList. A repository comes
 * either from the typed text or from a button for one used before, and both go through browse,
 * which keeps the field, the running state, the error and the result in step. The list of
 * installed plugins is only passed through.
 */
import type { PluginSummary } from "@velmora/protocol/extensions";
import { useState } from "react";
import { describeError } from "../../../client/describe-error.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useSettings } from "../../../client/settings-queries.ts";
import { Button } from "../../../kit/button.tsx";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { SourceForm } from "../../skills/source-form.tsx";
import { type Market, MarketplaceList } from "./marketplace-list.tsx";

/** Installs plugins from repositories that list some. */
export function MarketplaceBrowser({ installed }: { installed: readonly PluginSummary[] }) {
  const { label, description } = settingMeta("plugins.marketplace");
  const known = useKnownMarketplaces();
  const [text, setText] = useState("");
  const [browsing, setBrowsing] = useState(false);
  const [error, setError] = useState<string>();
  // Stays on show while another repository is being fetched, and is replaced or removed when that
  // call ends.
  const [market, setMarket] = useState<Market>();

  // Puts the name into the field first, so a click on a known repository looks the same as typing
  // it, and a typed one loses its outer spaces.
  const browse = async (repo: string) => {
    setText(repo);
    setBrowsing(true);
    setError(undefined);
    try {
      // The repository's name is kept with the answer because installing needs it again, and the
      // text in the field may have changed by then.
      setMarket({ repo, ...(await rpcClient.call("plugins.browse", { repo })) });
    } catch (failure) {
      // Otherwise the error for one repository would stand above the plugins of another.
      setMarket(undefined);
      setError(describeError(failure).message);
    }
    setBrowsing(false);
  };
  return (
    <SettingsSection id="plugins.marketplace" title={label} description={description}>
      <SourceForm
        label="Marketplace repository"
        placeholder="owner/repo"
        submitLabel="Browse"
        value={text}
        onChange={(next) => {
          // The error belongs to the text that was submitted, so it goes as soon as that text is
          // edited.
          setText(next);
          setError(undefined);
        }}
        running={browsing}
        error={error}
        onSubmit={() => browse(text.trim())}
      />
      {known.length > 0 && (
        <div className="flex flex-wrap items-center gap-1 text-sm text-muted">
          Added before:
          {known.map((repo) => (
            <Button
              key={repo}
              size="xs"
              variant="ghost"
              disabled={browsing}
              onClick={() => browse(repo)}
              className="font-mono"
            >
              {repo}
            </Button>
          ))}
        </div>
      )}
      {market && <MarketplaceList market={market} installed={installed} />}
    </SettingsSection>
  );
}

/** Repositories from which something was installed before. */
function useKnownMarketplaces(): string[] {
  // Sources without a repo add nothing, because flatMap drops the empty array, and the Set leaves
  // one entry per repository: "a/x", none, "a/x" and "b/y" become "a/x" and "b/y". Without
  // settings the list is empty.
  const markets = Object.values(useSettings().settings?.extraKnownMarketplaces ?? {});
  return [...new Set(markets.flatMap(({ source }) => source.repo ?? []))];
}
