const MAX_NAME = 24;
const ID_LENGTH = 10;

/** The part of a track's id that stands in the names of its branch and its folder. */
export const shortTrackId = (id: string): string =>
  id
    .toLowerCase()
    .replace(/[^a-z0-9]/g, "")
    .slice(0, ID_LENGTH);

/** The branch for a person's track. Only letters, digits and hyphens get into it. */
export function trackBranch(name: string, id: string): string {
  const person = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, MAX_NAME);
  return `velmora/track-${person || "guest"}-${shortTrackId(id)}`;
}
