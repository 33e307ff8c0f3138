/** The hosts of the app's own pages. Nobody else can be reached under names that end like these. */
export const HOSTS = {
  ui: "ui-velmora.localhost",
  blobs: "blob-velmora.localhost",
  sandboxed: "artifact-velmora.localhost",
} as const;

export const addressOf = (site: keyof typeof HOSTS) => `http://${HOSTS[site]}`;
