/** Where the browser's side panel wants the app to be. */
export function panelRoute(place: {
  readonly session?: string;
  readonly settings?: string;
}): string {
  if (place.session) return `#/chat/${encodeURIComponent(place.session)}`;
  return place.settings ? `#/?settings=${encodeURIComponent(place.settings)}` : "#/";
}
