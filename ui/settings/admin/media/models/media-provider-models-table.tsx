/*
 * Shows one provider's models in a table, with a search field once the list is long enough. The
 * search text is local state and the list is filtered anew at each render. Each row gets just the
 * settings that concern it.
 */
import type { ImageModelInfo } from "@velmora/protocol/images";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { useState } from "react";
import { SearchField } from "../../../../kit/search-field.tsx";
import { SettingsTable } from "../../../settings-table.tsx";
import { MediaModelRow } from "./media-model-row.tsx";

/** As many are found at a glance. */
const searchFrom = 11;

interface MediaProviderModelsTableProps {
  name: string;
  models: readonly ImageModelInfo[];
  /**
   * Taken whole, but not handed on whole: the rows are memoised, and `settings` itself as a prop
   * would make them all render again at any change in the settings.
   */
  settings: SettingsSchema;
}

/** One provider's media models, hidden ones included. */
export function MediaProviderModelsTable(props: MediaProviderModelsTableProps) {
  const { name, models, settings } = props;
  const [search, setSearch] = useState("");
  // Blank text becomes an empty string, which every text includes, so the full list shows until
  // something is typed.
  const wanted = search.trim().toLowerCase();
  // Name and id are searched as one text, so either can match. Both sides are in lower case: "
  // FLUX " finds a model with the id "flux-dev". A list without matches gives the "No matching
  // models." line instead of an empty table.
  const listed = models.filter(({ displayName, modelId }) =>
    `${displayName} ${modelId}`.toLowerCase().includes(wanted),
  );
  return (
    <div className="rounded-lg border border-border">
      <div className="flex flex-col gap-2.5 px-3.5 py-3">
        <h4 className="truncate font-name">{name}</h4>
        {models.length >= searchFrom && (
          <SearchField
            aria-label={`Search ${name} models`}
            placeholder="Search models by name or id…"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
        )}
      </div>
      {listed.length === 0 ? (
        <p className="px-3.5 pb-3 text-muted">No matching models.</p>
      ) : (
        <SettingsTable
          bare
          fits
          label={`${name} models`}
          columns={[
            { label: "Model" },
            { label: "Capabilities", className: "w-2/5 narrow:hidden" },
            { label: "Favorite", hidden: true },
            { label: "Visible" },
            { label: "Actions", hidden: true },
          ]}
        >
          {listed.map((model) => (
            <MediaModelRow
              key={model.ref}
              model={model}
              override={settings.imageModels.overrides[model.ref]}
              defaults={settings.models.defaults}
            />
          ))}
        </SettingsTable>
      )}
    </div>
  );
}
