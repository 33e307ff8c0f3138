/*
 * Lays out the web settings: a switch for search, the rows that configure its engine, and a switch
 * for fetching pages. The provider chosen decides which extra row appears: an address for SearXNG,
 * a key for Brave or Tavily, none for the built-in choice. The status row shows for every
 * provider.
 */
import { SelectSetting } from "../../choice-setting.tsx";
import { SettingsSection } from "../../settings-section.tsx";
import { SwitchSetting } from "../../switch-setting.tsx";
import { TextSetting } from "../../text-setting.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import { SearchApiKeyRow } from "./search-api-key-row.tsx";
import { SearchStatusRow } from "./search-status-row.tsx";

/**
 * The const assertion keeps the values as literals, from which the provider type below is derived.
 * A new entry therefore widens that type too, but a row for its address or key has to be added
 * separately.
 */
export const SEARCH_PROVIDER_OPTIONS = [
  { value: "auto", label: "Built-in (automatic)" },
  { value: "searxng", label: "SearXNG (your own)" },
  { value: "brave", label: "Brave Search API" },
  { value: "tavily", label: "Tavily API" },
] as const;

type SearchProvider = (typeof SEARCH_PROVIDER_OPTIONS)[number]["value"];

export function WebSection() {
  // A missing value counts as on. The engine rows vanish only on an explicit false, so they also
  // show before the setting was ever changed.
  const enabled = useServerSetting<boolean>(["capabilities", "webSearch", "enabled"]);
  const webFetch = useServerSetting<boolean>(["capabilities", "webFetch"]);
  return (
    <SettingsSection title="Web">
      <SwitchSetting id="capabilities.webSearch.enabled" setting={enabled} unset />
      {enabled.value !== false && <SearchEngineRows />}
      <SwitchSetting id="capabilities.webFetch" setting={webFetch} unset />
    </SettingsSection>
  );
}

function SearchEngineRows() {
  // The provider also serves as the key of the key row, so switching from Brave to Tavily remounts
  // it and drops any half-typed key.
  const provider = useServerSetting<SearchProvider>(["capabilities", "webSearch", "provider"]);
  const url = useServerSetting<string>(["capabilities", "webSearch", "url"]);
  return (
    <>
      <SelectSetting
        id="capabilities.webSearch.provider"
        setting={provider}
        unset="auto"
        options={SEARCH_PROVIDER_OPTIONS}
      />
      {provider.value === "searxng" && (
        <TextSetting
          id="capabilities.webSearch.url"
          setting={url}
          input={{ type: "url", spellCheck: false, placeholder: "http://192.168.1.20:8080" }}
        />
      )}
      {(provider.value === "brave" || provider.value === "tavily") && (
        <SearchApiKeyRow key={provider.value} provider={provider.value} />
      )}
      <SearchStatusRow />
    </>
  );
}
