/*
 * Draws the models of one ProviderGroup with a view switch, a search and paging. The models pass
 * through three steps: the view picks the enabled ones or all, the search narrows them, and the
 * footer's count cuts off the rest. View, search and count are local state, while visibility comes
 * from the settings' overrides, so a changed override moves a model in or out of the enabled view
 * without any action here.
 */
import { useMemo, useState } from "react";
import { useSettings } from "../../../client/settings-queries.ts";
import { classNames } from "../../../kit/class-names.ts";
import { SearchField } from "../../../kit/search-field.tsx";
import { SegmentedControl } from "../../../kit/segmented-control.tsx";
import { SettingsTable } from "../../settings-table.tsx";
import { AddModelById } from "./add-model-by-id.tsx";
import { ModelRow } from "./model-row.tsx";
import { MODEL_TABLE_PAGE, ModelTableFooter } from "./model-table-footer.tsx";
import type { ProviderGroup } from "./provider-groups.ts";

const views = [
  { value: "enabled", label: "Enabled" },
  { value: "browse", label: "Browse catalog" },
] as const;

/**
 * UnavailableProviderCard sets bare, as it has a border of its own; without it the table draws
 * one.
 */
interface ProviderModelTableProps {
  group: ProviderGroup;
  /** Stands in a frame already. */
  bare?: boolean;
}

/** One provider's models: those that people are offered, or all there are. */
export function ProviderModelTable({ group, bare = false }: ProviderModelTableProps) {
  const { id, label, models, hasBudget } = group;
  const { settings } = useSettings();
  // Keyed by a model's ref. Undefined until the settings have loaded, in which case each model's
  // own hidden flag decides.
  const overrides = settings?.models.overrides;
  const [view, setView] = useState<"enabled" | "browse">("enabled");
  const [search, setSearch] = useState("");
  const [shown, setShown] = useState(MODEL_TABLE_PAGE);

  // An override wins in both directions because ?? passes on only null and undefined: a model with
  // hidden true and an override of false counts as enabled. A model with neither is enabled too.
  // The heading counts this list before the search, so typing doesn't change the numbers there.
  const enabled = useMemo(
    () => models.filter(({ ref, hidden }) => !(overrides?.[ref]?.hidden ?? hidden)),
    [models, overrides],
  );
  // An empty search, or one of spaces only, becomes "", which every text includes, so nothing is
  // filtered out.
  const wanted = search.trim().toLowerCase();
  // Name and id are joined by a space and searched as one text, so a search may run from the end
  // of the name into the id. The order of the models is kept.
  const listed = (view === "enabled" ? enabled : models).filter(({ displayName, modelId }) =>
    `${displayName} ${modelId}`.toLowerCase().includes(wanted),
  );
  const empty = emptyText(Boolean(wanted), view);

  return (
    <div className={classNames(!bare && "rounded-lg border border-border")}>
      <div className="flex flex-col gap-2.5 px-3.5 py-3">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <div className="min-w-32 flex-1">
            <h4 className="truncate font-name">{label}</h4>
            <p className="text-sm text-muted tabular-nums">
              {`${enabled.length} enabled · ${models.length} available`}
            </p>
          </div>
          <SegmentedControl<"enabled" | "browse">
            aria-label={`${label} model view`}
            size="sm"
            items={views}
            value={view}
            onValueChange={(next) => {
              // Both a new view and a new search go back to the first page, as a count raised by
              // paging through one list means nothing for another.
              setView(next);
              setShown(MODEL_TABLE_PAGE);
            }}
          />
        </div>
        <SearchField
          aria-label={`Search ${label} models`}
          placeholder="Search models by name or id…"
          value={search}
          onChange={(event) => {
            setSearch(event.target.value);
            setShown(MODEL_TABLE_PAGE);
          }}
        />
        {view === "browse" && (
          <p className="text-sm text-muted">
            Choose which models appear in the picker. This library is shared across this
            installation.
          </p>
        )}
      </div>
      {listed.length === 0 ? (
        <p className="px-3.5 pb-3 text-muted">{empty}</p>
      ) : (
        <SettingsTable
          bare
          label={label}
          columns={[
            { label, className: "w-2/5" },
            { label: "Context" },
            { label: "Capabilities" },
            { label: "Favorite", hidden: true },
            { label: "Visible" },
            { label: "Actions", hidden: true },
          ]}
        >
          {listed.slice(0, shown).map((model) => (
            <ModelRow
              key={model.ref}
              model={model}
              override={overrides?.[model.ref]}
              providerName={label}
              hasBudget={hasBudget}
            />
          ))}
        </SettingsTable>
      )}
      <div className="flex flex-wrap items-center gap-2 border-t border-subtle px-2 py-2">
        <AddModelById providerId={id} label={label} models={models} />
        <ModelTableFooter shown={shown} total={listed.length} onChange={setShown} />
      </div>
    </div>
  );
}

/**
 * The search comes first, since a list emptied by it says nothing about whether the provider has
 * models. Only without a search does the text depend on the view.
 */
function emptyText(isSearch: boolean, view: "enabled" | "browse"): string {
  if (isSearch) return "No matching models.";
  return view === "browse"
    ? "No models discovered yet."
    : "Your model library is empty. Browse the catalog to enable a model.";
}
