/** Where settings refer to a secret, as people know the places; each is named once. */
export function secretUseLabels(
  paths: readonly string[],
  providers: readonly { readonly id: string; readonly name: string }[],
): string[] {
  const labels = paths.map((path) => {
    const [first, second] = path.split(".");
    if (first === "mcpServers" && second) return `Connector ${second}`;
    if (first === "providers" && second) {
      return `Provider ${providers.find(({ id }) => id === second)?.name ?? second}`;
    }
    return path.startsWith("capabilities.webSearch.") ? "Web search" : path;
  });
  return [...new Set(labels)];
}
