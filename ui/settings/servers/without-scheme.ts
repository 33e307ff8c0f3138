/** An address as people read it. */
export const withoutScheme = (url: string) => url.replace(/^https?:\/\//, "");
