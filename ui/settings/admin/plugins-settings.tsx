/*
 * Lists the installed plugins and, for those who may change them, the marketplaces to install more
 * from. Both parts share the result of usePlugins: the rows are drawn from it, and
 * MarketplaceBrowser uses it to tell what is installed already. With readOnly set, the browser is
 * left out and the texts no longer speak of adding plugins, while each row decides for itself
 * which controls remain.
 */
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { MarketplaceBrowser } from "./plugins/marketplace-browser.tsx";
import { usePlugins } from "./plugins/plugin-queries.ts";
import { PluginRow } from "./plugins/plugin-row.tsx";

/** Bundles of skills, commands and agents. Only admins install them. */
export function PluginsSettings({ readOnly = false }: { readOnly?: boolean }) {
  const { label, description } = settingMeta("plugins.installed");
  // Undefined until the first answer, which is why the empty text tests for a length of exactly 0:
  // while loading, neither that text nor the list appears.
  const { data: plugins } = usePlugins();
  return (
    <>
      <SettingsSection
        id="plugins.installed"
        title={label}
        description={
          readOnly
            ? "Bundles of skills, commands and agents an admin installed for everyone."
            : description
        }
      >
        {plugins?.length === 0 && (
          <p className="text-muted">
            {readOnly ? "No plugins yet." : "No plugins yet. Add one from a marketplace below."}
          </p>
        )}
        {plugins && plugins.length > 0 && (
          <ul aria-label="Installed plugins">
            {plugins.map((plugin) => (
              <PluginRow
                key={`${plugin.id} ${plugin.device ?? ""}`}
                plugin={plugin}
                readOnly={readOnly}
              />
            ))}
          </ul>
        )}
      </SettingsSection>
      {!readOnly && <MarketplaceBrowser installed={plugins ?? []} />}
    </>
  );
}
