type Search = Readonly<Record<string, unknown>>;

/** Reads fields of an address as texts; a field that is missing or something else counts as absent. */
export function textFields<Name extends string>(
  ...names: readonly Name[]
): (search: Search) => { [Field in Name]?: string | undefined } {
  return (search) => {
    const found: Partial<Record<Name, string | undefined>> = {};
    for (const name of names) {
      const value = search[name];
      // Written even when absent: the router would otherwise keep what the address says.
      found[name] = typeof value === "string" ? value : undefined;
    }
    return found;
  };
}

export const homeSearch = ({ temporary }: Search) => ({
  temporary: temporary === true || temporary === "true" ? true : undefined,
});

const customizeTabs = ["skills", "connectors", "plugins"] as const;

export const customizeSearch = ({ tab, mode }: Search) => ({
  tab: customizeTabs.find((one) => one === tab),
  mode: mode === "code" ? mode : undefined,
});
