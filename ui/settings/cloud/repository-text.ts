/** `owner/repo` out of what people paste: an address, perhaps with the ending that git gives it. */
export const repositoryOf = (text: string) =>
  text
    .trim()
    .replace(/^https:\/\/github\.com\//, "")
    .replace(/(\.git|\/)$/, "");

export const isRepository = (text: string) => /^[\w.-]+\/[\w.-]+$/.test(text);
