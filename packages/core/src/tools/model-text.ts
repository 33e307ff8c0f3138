import { MESSAGE_TAGS, unescapeTags } from "@velmora/protocol/tags";

/**
 * What a model means by text that goes to a file, a shell or a search: all that it reads has the
 * system's own tags escaped, and it copies from there.
 */
export const modelText = (text: string): string => unescapeTags(text, MESSAGE_TAGS);
