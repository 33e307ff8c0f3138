const RELEASE = /^v?(\d+\.\d+\.\d+(?:-[\w.]+)?)$/;

/** The version that a release's tag names; undefined for other tags. */
export function releaseVersion(tag: string): string | undefined {
  return RELEASE.exec(tag)?.[1];
}
